#include "busy_pointer.h"

#include <condition_variable>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

#include "gtk.h"

#include <gdk/gdkx.h>
#include <xcb/xcb.h>

using Clock = std::chrono::steady_clock;

namespace {

struct Work {
  std::mutex mutex;
  std::condition_variable changed;
  std::optional<Clock::time_point> since;  // start of the current work; none while idle
  std::vector<xcb_window_t> windows;
};

// Covers each window with an invisible window that has a busy cursor. Clicks pass through it.
void watch(Work& work, const std::string& display, xcb_cursor_t pointer) {
  constexpr std::chrono::milliseconds aMoment(500);
  constexpr uint16_t wholeWindow = 0x7FFF;
  // A separate connection, since that of GTK belongs to the main thread.
  xcb_connection_t* desktop = xcb_connect(display.c_str(), nullptr);
  for (std::unique_lock held(work.mutex);;) {
    work.changed.wait(held, [&] { return work.since.has_value(); });
    const auto since = work.since;
    const auto isOver = [&] { return work.since != since; };
    if (work.changed.wait_until(held, *since + aMoment, isOver)) continue;
    std::vector<xcb_window_t> panes;
    for (xcb_window_t window : work.windows) {
      panes.push_back(xcb_generate_id(desktop));
      xcb_create_window(desktop, 0, panes.back(), window, 0, 0, wholeWindow, wholeWindow, 0,
                        XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, XCB_CW_CURSOR, &pointer);
      xcb_map_window(desktop, panes.back());
    }
    xcb_flush(desktop);
    work.changed.wait(held, isOver);
    for (xcb_window_t pane : panes) xcb_destroy_window(desktop, pane);
    xcb_flush(desktop);
  }
}

// Returns null if the desktop isn't X11: others don't allow access from a second thread.
Work* begin() {
  GdkDisplay* display = gdk_display_get_default();
  if (!GDK_IS_X11_DISPLAY(display)) return nullptr;
  GdkCursor* pointer = gdk_cursor_new_from_name(display, "wait");
  if (!pointer) pointer = gdk_cursor_new_for_display(display, GDK_WATCH);
  auto* work = new Work;
  std::thread(watch, std::ref(*work), std::string(gdk_display_get_name(display)),
              xcb_cursor_t(gdk_x11_cursor_get_xcursor(pointer)))
      .detach();
  return work;
}

Work* work() {
  static Work* const only = begin();
  return only;
}

}  // namespace

void beginBusy() {
  if (!work()) return;
  const std::lock_guard held(work()->mutex);
  work()->windows.clear();
  GList* const all = gtk_window_list_toplevels();
  for (const GList* one = all; one; one = one->next) {
    GdkWindow* const window = gtk_widget_get_window(GTK_WIDGET(one->data));
    if (window) work()->windows.push_back(xcb_window_t(GDK_WINDOW_XID(window)));
  }
  g_list_free(all);
  work()->since = Clock::now();
  work()->changed.notify_one();
}

void endBusy() {
  if (!work()) return;
  const std::lock_guard held(work()->mutex);
  work()->since.reset();
  work()->changed.notify_one();
}
