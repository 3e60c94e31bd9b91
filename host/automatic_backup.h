// Automatic backup copies of changed drawings, for the case that the program crashes, hangs or is killed. A child
// process writes each copy a few seconds after a change. The copy is removed when the drawing is saved or closed. The
// next start of the program lists the remaining ones.
#pragma once
#include <atomic>
#include <map>
#include <mutex>
#include <thread>

#include "core/text.h"

class KvApDocument;
class OdDbDatabase;
struct FileStamp;

class AutomaticBackup {
 public:
  AutomaticBackup();
  ~AutomaticBackup();  // the user has quit: removes all copies
  AutomaticBackup(const AutomaticBackup&) = delete;

  OdString keep();  // for a lost connection: keeps the copies. Returns a message if something couldn't be kept
  void forget(const OdDbDatabase* drawing);  // removes the copy of a drawing that was saved or closed
  OdString folderToOffer();                  // folder with recovered copies, once after the start; else empty
  static AutomaticBackup* current();         // null in scripts

  static OdString find(const OdString& name);         // finds a recovered copy by name; empty if there is none
  static FileStamp originalOf(const OdString& copy);  // original file of a recovered copy, as it was then
  static void removeLeftOver(const OdString& path);

 private:
  struct Copy {
    OdString path;                          // a hidden file while the program runs
    int lock = -1;                          // lock on its note file, so that other programs ignore the copy
    std::pair<uint64_t, OdString> holds{};  // change count and editor text that the copy contains
    int writer = 0;                         // process id of the child that writes it
    double rest = 0;                        // seconds until the next copy
  };
  Copy& copyOf(const KvApDocument* document);
  void takeOver();
  void everyFewSeconds();
  void copyIfChanged(KvApDocument* document, Copy& copy);
  void copyWhileStuck(const std::stop_token& end);
  void reportFailedCopy();

  const OdString folder_;
  const int timer_;
  std::atomic<unsigned> answers_ = 1;  // incremented while the program responds
  int seconds_ = 0;                    // since the settings were last saved
  bool isOffered_ = false, isFailureTold_ = false;
  std::mutex guard_;  // protects the following members, which the watchdog thread uses, too
  std::map<const OdDbDatabase*, Copy> copies_;
  std::jthread watcher_;
};
