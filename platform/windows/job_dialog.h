// Does something long aside, while a window shows how far it is and lets the user stop it.
//
//   const bool whole = runJob(L"Packing", [&](Job& job) {
//     for (size_t i = 0; i < files.size(); ++i) {
//       if (!job.report(i, files.size(), files[i])) return;   // the user has stopped it
//       pack(files[i]);
//     }
//   });
//
// The job runs in a thread of its own: it works on files and copies. Drawings, windows and the command line belong to
// the main thread; onMain does a step there and waits for it.
#pragma once
#include <functional>

#include "core/text.h"

class Job {
 public:
  virtual ~Job() = default;
  virtual bool report(size_t done, size_t all, std::wstring_view what = {}) = 0;  // false: stop
  virtual void onMain(const std::function<void()>& step) = 0;
};

// False when the user has stopped it. What the job throws is thrown here.
bool runJob(std::wstring_view title, const std::function<void(Job& job)>& work);
