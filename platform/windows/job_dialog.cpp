#include "windows/job_dialog.h"

#include <atomic>
#include <exception>
#include <mutex>
#include <thread>

#include "windows/controls.h"
#include "windows/host_dialog.h"
#include "windows/window.h"

namespace {

class JobDialog final : public CKvUiDialog, public Job {
 public:
  JobDialog(std::wstring_view title, const std::function<void(Job&)>& work)
      : CKvUiDialog(70010, GetActiveWindow()), title_(title), work_(work) {
    onMessage(kMoved, &JobDialog::show);
    onMessage(kStep, [](WPARAM step, LPARAM) -> LRESULT {
      (*reinterpret_cast<const std::function<void()>*>(step))();
      return 0;
    });
    onMessage(kDone, [this] { EndDialog(stopped_ ? IDCANCEL : IDOK); });
  }
  ~JobDialog() override {
    if (thread_.joinable()) thread_.join();
  }
  void join() {
    if (thread_.joinable()) thread_.join();
    if (fault_) std::rethrow_exception(fault_);
  }

  bool report(size_t done, size_t all, std::wstring_view what) override {
    {
      const std::lock_guard lock(mutex_);
      permille_ = all ? int(std::min(done, all) * 1000 / all) : 0;
      if (!what.empty()) what_ = what;
    }
    if (!isTold_.exchange(true)) ::PostMessage(window_, kMoved);  // post at most one pending update
    return !stopped_;
  }
  void onMain(const std::function<void()>& step) override {
    ::SendMessage(window_, kStep, reinterpret_cast<WPARAM>(&step));
  }

 private:
  enum Control { kText = 10, kBar = 11 };
  static constexpr UINT kMoved = WM_USER + 10, kStep = WM_USER + 11, kDone = WM_USER + 12;

  bool isBusy() const override { return true; }  // scripts wait until it has ended

  BOOL OnInitDialog() override {
    CKvUiDialog::OnInitDialog();
    SetWindowText(title_);
    item<CProgressCtrl>(kBar).SetRange(0, 1000);
    window_ = m_hWnd;
    thread_ = std::thread([this] {
      try {
        work_(*this);
      } catch (...) {
        fault_ = std::current_exception();
      }
      ::PostMessage(window_, kDone);
    });
    return TRUE;
  }

  void show() {
    isTold_ = false;
    const std::lock_guard lock(mutex_);
    item<CProgressCtrl>(kBar).SetPos(permille_);
    SetDlgItemText(kText, what_);
  }

  // Only requests the stop; the dialog closes when the task returns.
  void OnCancel() override {
    stopped_ = true;
    EnableItems({IDCANCEL}, false);
  }

  const OdString title_;
  const std::function<void(Job&)>& work_;
  HWND window_ = nullptr;
  std::thread thread_;
  std::exception_ptr fault_;
  std::mutex mutex_;
  OdString what_;
  int permille_ = 0;
  std::atomic<bool> stopped_ = false, isTold_ = false;
};

}  // namespace

bool runJob(std::wstring_view title, const std::function<void(Job&)>& work) {
  JobDialog dialog(title, work);
  const bool whole = dialog.DoModal() == IDOK;
  dialog.join();
  return whole;
}
