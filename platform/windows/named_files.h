// Files that drawings, palettes and saved choices name: a stranger may have written these. A work takes in, sends along
// or writes into what lies in its folder, and what the user has chosen for it. Which folder around it is the whole
// project he says when it is needed first, or later that it is a larger one: then it takes in all that lies there. What
// lies elsewhere it takes in when he agrees; that holds for all files in that folder, and for all works of the project.
// The project may be renamed or moved on its disk. What is only shown on the screen, like references, may lie anywhere.
// Fonts, pictures and the like may also come from the folders for all drawings. Texts and tables may not: the user's
// settings lie there, too.
//
// The work is the file with the name in it. Links are works, too. "**" before it: what came along from elsewhere names
// the file there, not the user.
#pragma once
#include <functional>
#include <vector>

#include "core/work.h"

struct NamedFile {
  Work work;
  OdString file;
  bool isFolder = false;  // with all that lies in it: only lists of an extraction name folders
  bool isText = false;    // or a table
  bool isLoaded = false;  // so that it shows, even if it is gone by now
};

bool mayUse(const NamedFile& named);  // asks nobody: texts are read while they are drawn
// Set while a drawing is written that somebody else gets with others: texts come from these alone.
extern std::function<bool(const OdString& file)> comesAlong;
// One question about all that can't be used yet. Nobody is asked while scripts run: they are told what is left out, and
// fail by it.
bool askToUse(const std::vector<NamedFile>& files);
bool askToSend(const std::vector<NamedFile>& files);  // in a page or a package, which somebody else may get
// Who has agreed to reading hasn't agreed to writing: he is asked each time. Scripts write only where nobody need be.
bool mayWrite(const NamedFile& named);
bool askToWrite(const NamedFile& named);
// The user has chosen them himself, for this work alone: others may put theirs beside it, or in its place.
void letUse(const std::vector<NamedFile>& files);
// What the works that name them may do, this one may, too: it is a copy, or took in what names them.
void letUseToo(const Work& work, const std::vector<NamedFile>& files);
// While it lives a work may be written here, and goes on with what it may use. What others write doesn't, nor does
// another work that is written in its place: that one begins with nothing but what it is given meanwhile.
class RewrittenWork {
 public:
  explicit RewrittenWork(const Work& work, bool isAnother = false);
  ~RewrittenWork();
  RewrittenWork(const RewrittenWork&) = delete;

 private:
  const std::string work_;  // where it really lies: its disk may fail meanwhile
};
// It lies in the folder of the work, as the reference does that names it there. Or both are what its project may use.
bool belongsTo(const Work& work, const NamedFile& named);
NamedFile asNamedBy(const Work& work, const NamedFile& named);  // where that is so it is the work's own
void openProjects(const std::vector<OdString>& folders);        // until the program ends; each may read the others

// A folder below the one that the user has chosen. False: links that lie there, perhaps from others, lead out of it.
bool createFolderWithin(const OdString& chosen, const OdString& folder);

extern std::vector<OdString> (*foldersForAll)();    // of files that every drawing can take from
extern void (*drawTextsAnew)();                     // the user has agreed: they may show what they name
extern std::vector<NamedFile> (*namedInDrawing)();  // in the one at work: what it names is asked about at once
