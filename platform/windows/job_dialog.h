// Runs a long task on a worker thread while a progress dialog lets the user stop it.
//
//   const bool whole = runJob(L"Packing", [&](Job& job) {
//     for (size_t i = 0; i < files.size(); ++i) {
//       if (!job.report(i, files.size(), files[i])) return;   // stopped by the user
//       pack(files[i]);
//     }
//   });
//
// The task may only use files and its own copies of data. Drawings, windows and the command line belong to the main
// thread; onMain runs a function there and waits for it.
#pragma once
#include <functional>

#include "core/text.h"

class Job {
 public:
  virtual ~Job() = default;
  // Returns false if the user wants to stop.
  virtual bool report(size_t done, size_t all, std::wstring_view what = {}) = 0;
  virtual void onMain(const std::function<void()>& step) = 0;
};

// Returns false if the user stopped the task. Exceptions of the task are rethrown here.
bool runJob(std::wstring_view title, const std::function<void(Job& job)>& work);
