// A network disk may let whoever asks wait for minutes. The user is asked meanwhile, and can go on without it.
#pragma once
#include <atomic>
#include <functional>
#include <string>
#include <string_view>

// Asked several times a second, on the main thread, when a disk takes more than a moment: whether to go on waiting. It
// is told for how long already, and how much of that nothing came at all. While it isn't set nobody is there who could
// say.
extern bool (*waitsForDisk)(const std::string& disk, double seconds, double silentSeconds);

class GivenUp {
 public:
  operator bool() const { return ++steps, isSo; }  // whoever asks has got on
  mutable std::atomic<int> steps = 0;
  std::atomic<bool> isSo = false;
};
// Work with files below that native path, done by another thread where it could take long. False when the user gave up
// (errno: ETIMEDOUT, or ECANCELED when the disk was only slow), and while it is still silent afterwards. The work goes
// on alone then, until it looks at what it is given: it owns all that it uses.
bool onDisk(const std::string& path, const std::function<void(const GivenUp&)>& work);
bool diskAnswers(const std::string& path);  // so that what is short can be done right here
bool isOnNetwork(std::string path);
// Some places mount the folders of any machine that is looked for there. One that isn't mounted yet is called only when
// the user has named it, in a path or a text with paths; what a drawing names there counts as out of reach, and a line
// says so.
void letLookFor(const OdString& named);
// Nobody can tell whether there is such a file: its disk fails, or doesn't answer.
bool isOutOfReach(std::wstring_view path);
