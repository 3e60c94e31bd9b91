// The files that a drawing shows, and those that its texts and tables come from. Each is named by the drawing around
// it: that may be a reference.
#pragma once
#include <functional>
#include <optional>
#include <set>

#include "core/translation.h"
#include "database/id_set.h"
#include "database/unrecorded.h"
#include "windows/named_files.h"

class OdDbDatabase;
class OdDbEntity;

std::vector<NamedFile> filesOfTexts(const OdDbDatabase& drawing);
// As read, though some may be only when the drawing is saved, or never.
void noteNamedFiles(OdDbDatabase& drawing, const IdSet& known = {});
// Of objects and symbols those that come from files that don't pass, or show some.
using FileTest = std::function<bool(const NamedFile&)>;
OdDbObjectIdArray refusedAmong(const OdDbObjectIdArray& ids, const FileTest& passes,
                               std::vector<NamedFile>* files = nullptr);
// What is about to become the drawing's own. Parts of files remain only where the project holds these or the user
// agrees, asked once about all; a line names the files.
void askToTakeIn(OdDbObjectIdArray& ids);
void askToTakeTexts(OdDbObjectIdArray ids);  // of files, where these come apart and references stay whole
void askToTrace(OdDbObjectIdArray& ids);     // lines alone: no line at each hatch
// The drawings and texts of which something comes along with these. Who may fail later tells them then.
std::set<OdString> filesTakenInWith(const OdDbObjectIdArray& ids);
inline constexpr Text takenIn{0, L"\nTaken in from other files: %s"};
// What comes from another drawing, or is no longer a reference's, looks for its files from this one now. It goes on
// with those that its source may use, and gets no others unless the user agrees: what names these keeps a mark.
class FilesBroughtAlong {
 public:
  FilesBroughtAlong(OdDbDatabase& drawing, const Work& source);  // before it comes
  ~FilesBroughtAlong();
  FilesBroughtAlong(const FilesBroughtAlong&) = delete;
  void askToUse(bool tellsLayers = true) const;  // once it is there

 private:
  OdDbDatabase& drawing_;
  const Work source_;
  IdSet known_;               // what named files before, layers, blocks, and table styles that begin with a table
  std::set<OdString> fonts_;  // that it named by paths before
  IdSet references_;          // that it showed before, whoever named them
  std::map<OdDbObjectId, Work> fromReferences_;  // until now, and their files
};
// The user has chosen it for something of his own: what others have named in the drawing still may not read it.
void letUseIn(const OdDbDatabase& drawing, const OdString& file);
void letUseHere(const OdString& file);                  // in the current drawing
void letUseFor(OdDbObjectId id, const OdString& file);  // for what others may have named until now
// The files that the drawing itself may use, or that this one may. Returns all that it names or has read.
std::set<OdString> letCopyUse(const Work& copy, OdDbDatabase& drawing);

// Once for each drawing: database/stand_ins.h.
void tellNewStandIns(const OdDbDatabase& drawing, const std::set<OdString>& files);

// Pages and other files that go to somebody hold only what belongs to the project or what the user agrees to, however
// small or covered it is: while this lives the drawing is without the rest. Before, a line says whether texts tell the
// user's folder or name. At its end one names all other files that something was drawn from, each time: what the user
// shows on one page may turn up on others, where somebody else has named it.
class WithoutRefusedFiles {
 public:
  explicit WithoutRefusedFiles(OdDbDatabase& drawing, const OdDbObjectIdArray& sheets = {});  // or all of it
  ~WithoutRefusedFiles();
  WithoutRefusedFiles(const WithoutRefusedFiles&) = delete;

 private:
  OdDbDatabase& drawing_;
  std::optional<TakenBack> without_;
};
void noteWritten(const OdDbEntity& entity);  // or an attribute, without being drawn
// All that shows something of files which don't pass: for pictures that others may get.
IdSet shownFromElsewhere(OdDbDatabase& drawing, const FileTest& mayShow);
// The picture of itself that a drawing keeps, for its next saving: all of the sheet, or of the model, that the user has
// before him. Nobody is asked.
void setThumbnailFromView(OdDbDatabase& drawing, const FileTest& mayShow = mayUse);

// Of a part of the current drawing that somebody else may get: blocks that only styles or data of other programs name
// go along unseen, and so do those whose insertions there are all invisible, layers that show nothing, and the
// tables that table styles begin with. Of copied objects the drawing into which they come tells the layers.
void tellUnseen(const OdDbDatabase& part, bool isFile = false);
// Of a whole drawing: blocks from outside its folder of which everything was erased. Its own may be unused on purpose,
// and arrowheads ("_Dot") tell nothing.
void tellLeftOvers(const OdDbDatabase& drawing, const OdString& path);
// What was begun in another project and is saved in this one has its blocks from there. Lines and fills tell nothing.
void noteBegunElsewhere(OdDbDatabase& drawing, const OdString& path);
// Clips hide parts of blocks, which come along. Copied objects may stay in their own drawing.
void tellClipped(const OdDbDatabase& part);
