// Access to network disks, which may block for minutes. Meanwhile the user is asked whether to continue without the
// disk.
#pragma once
#include <atomic>
#include <functional>
#include <string>
#include <string_view>

// Called several times a second on the main thread when a disk takes more than a moment; returns whether to continue
// waiting. Receives the time since the start and the time without any progress. Null if there is no user to ask.
extern bool (*waitsForDisk)(const std::string& disk, double seconds, double silentSeconds);

class CancelToken {
 public:
  operator bool() const {  // also counts as a sign of progress
    ++steps;
    return isSet;
  }
  mutable std::atomic<int> steps = 0;
  std::atomic<bool> isSet = false;
};
// Runs `work` on files below that native path, in another thread if it could block. Returns false when the user gave up
// (errno: ETIMEDOUT, or ECANCELED when the disk was only slow), and for as long as the disk doesn't respond afterwards.
// The work then continues in the background until it checks its CancelToken argument, so it must own everything it
// uses.
bool onDisk(const std::string& path, const std::function<void(const CancelToken&)>& work);
bool diskAnswers(const std::string& path);  // whether short operations can be done directly
bool isOnNetwork(std::string path);
// It is unknown whether the file exists: its disk fails or doesn't respond.
bool isOutOfReach(std::wstring_view path);
