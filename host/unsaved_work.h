// Work outlives whatever ends the program: each changed drawing is copied as often as nobody feels it, every SAVETIME
// minutes at least, and once more when the program crashes, doesn't answer any more or its user is gone. The next start
// tells of what is left.
#pragma once
#include <atomic>
#include <map>
#include <set>
#include <thread>

#include "core/text.h"

class KvApDocument;
class OdDbDatabase;
struct Origin;
struct SavedApart;

// Commands hide objects while they ask: in a file that is written meanwhile these would stay hidden for good.
void showWhatCommandHides(const OdDbDatabase& drawing);

class UnsavedWork {
 public:
  explicit UnsavedWork(const OdString& folder);
  ~UnsavedWork();  // in order: what is still unsaved was given up
  UnsavedWork(const UnsavedWork&) = delete;

  void keepTyped();  // in windows that end with the session: no drawing has it yet
  OdString keep();   // nobody is there who could save it; answers what couldn't be kept, empty when all was
  void forget(const OdDbDatabase* saved);                 // its copy is of no use any more
  void renew(const OdDbDatabase* saved);                  // what its file can't hold is in no copy that is older
  bool has(const OdString& path) const;                   // a file that another run has made or left
  OdString find(const OdString& name) const;              // its path; empty when it left none of that name
  OdString lastCopyOf(const KvApDocument& opened) const;  // that an earlier run left: the last whole one
  static Origin originOf(const OdString& path);           // of such a file, or of any other
  static OdString textOf(const std::string& lacking);     // the kinds of objects that it is without
  static void removeLeftOver(const OdString& path);       // it lies in a place of its own now
  // Where such files lie that the user has been told of and hasn't opened yet; empty once he wants another.
  OdString folderToOffer() const;
  void chosen(const OdString& path);
  static UnsavedWork* current();  // null while nobody works at the program

 private:
  struct Copy {
    OdString name;                        // no other drawing's copy has it
    std::pair<uint64_t, OdString> holds;  // how many changes of the drawing, and which text that was being written
    int writer = 0;                       // the process that makes it
    double rest = 0;                      // seconds until the next
  };
  Copy& copyOf(const KvApDocument* document);
  SavedApart copied(KvApDocument* document, const OdString& ending, bool withText);
  OdString automaticCopy(const OdString& name) const;
  void removeCopies(const OdString& name, const OdString& ending) const;
  void takeOver();
  void tell();
  void claimFolder();
  void everyFewSeconds();
  void prepareCopies();
  bool isMade(Copy& copy, int every);
  void copyIfNew(KvApDocument* document, Copy& copy);
  void end(int writer) const;
  void goOn();
  void copyWhileStuck(const std::stop_token& end);
  void tellOnce(const OdString& problem);
  void tellOfFailure(std::wstring_view what, const OdString& folder);
  [[noreturn]] void writeAsItIs(bool hasCrashed);  // in a process of its own
  static void writeAfterCrash(int signal);

  const OdString folder_, own_;  // of all programs; in it that of this one, which nobody else touches
  int lock_ = -1, timer_;
  std::atomic<int> stuckWriter_ = 0;   // a process that makes copies while the program is stuck
  std::atomic<unsigned> answers_ = 1;  // grows as long as the program isn't stuck
  int seconds_ = 0;                    // since the settings were saved
  bool awaitsCopies_ = false;          // of a program that was ended while it made them
  bool isOffered_ = false;
  std::set<OdString> problems_;  // that the user was told of
  std::map<const OdDbDatabase*, Copy> copies_;
  std::jthread watcher_;
};
