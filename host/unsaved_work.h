// Automatic copies of changed drawings, for when the program crashes, hangs or is killed. A forked process writes each
// copy a few seconds after a change. Saving or closing the drawing removes it; the next start lists what is left.
#pragma once
#include <atomic>
#include <map>
#include <mutex>
#include <thread>

#include "core/text.h"

class KvApDocument;
class OdDbDatabase;
struct Origin;

// Commands hide objects while they ask: in a file that is written meanwhile these would stay hidden for good.
void showWhatCommandHides(const OdDbDatabase& drawing);

class UnsavedWork {
 public:
  UnsavedWork();
  ~UnsavedWork();  // the user has quit: no copy is needed any more
  UnsavedWork(const UnsavedWork&) = delete;

  OdString keep();  // the user is gone: the copies stay. Returns what could not be kept, usually nothing
  void forget(const OdDbDatabase* drawing);  // it was saved or closed
  OdString folderToOffer();                  // once after a start that found copies
  static UnsavedWork* current();             // null in scripts

  static OdString find(const OdString& name);    // a copy that was left; empty when there is none of that name
  static Origin originOf(const OdString& path);  // of such a copy, or of any other file
  static void removeLeftOver(const OdString& path);

 private:
  struct Copy {
    OdString path;                          // hidden while the program runs
    int lock = -1;                          // on the note beside it: other programs leave the copy alone
    std::pair<uint64_t, OdString> holds{};  // the number of changes, and the text in the editor
    int writer = 0;                         // the process that writes it
    double rest = 0;                        // seconds until the next one
  };
  Copy& copyOf(const KvApDocument* document);
  void takeOver();
  void everyFewSeconds();
  void copyIfChanged(KvApDocument* document, Copy& copy);
  void copyWhileStuck(const std::stop_token& end);
  void tellFailure();

  const OdString folder_;
  const int timer_;
  std::atomic<unsigned> answers_ = 1;  // grows as long as the program isn't stuck
  int seconds_ = 0;                    // since the settings were saved
  bool isOffered_ = false, isFailureTold_ = false;
  std::mutex guard_;  // of these, which the watching thread uses, too
  std::map<const OdDbDatabase*, Copy> copies_;
  std::jthread watcher_;
};
