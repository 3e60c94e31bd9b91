// RIBBON and its kin on a host that has such windows.
#include "app/command.h"
#include "services/host_services.h"
#include "tests/editor/command_line.h"

namespace {

struct Ribbon : CommandLine, CLmWorkspace, CLmSecurity {
  bool isOpen = false;
  int changes = 0, securityShown = 0;

  Ribbon() {
    // A class with several bases holds each of them at its own place, so the pointer is cast to
    // the very interface that the name stands for.
    CLmSystem::instance().registerInterface(L"CLmWorkspace", static_cast<CLmWorkspace*>(this));
    CLmSystem::instance().registerInterface(L"CLmSecurity", static_cast<CLmSecurity*>(this));
  }
  ~Ribbon() override {
    // The registry outlives the fixture, which is made anew for each test; an entry left behind
    // would point to a destroyed object.
    CLmSystem::instance().removeInterface(L"CLmWorkspace");
    CLmSystem::instance().removeInterface(L"CLmSecurity");
  }
  // An empty result says that the host has no such part, which differs from a part that is hidden.
  std::optional<bool> isShown(const OdString& part) const override {
    return part == L"_Ribbon" ? std::optional(isOpen) : std::nullopt;
  }
  void show(const OdString&, bool on) override {
    isOpen = on;
    // Counting calls reveals a needless second one, which isOpen alone would not.
    ++changes;
  }
  void showOptions() override { ++securityShown; }
};

TEST_F(Ribbon, IsShownAndHiddenOnce) {
  runCommandObject("CKvRibbonCmd");
  runCommandObject("CKvRibbonCmd");
  EXPECT_TRUE(isOpen);
  EXPECT_EQ(changes, 1);
  runCommandObject("CKvRibbonCloseCmd");
  runCommandObject("CKvRibbonCloseCmd");
  EXPECT_FALSE(isOpen);
  EXPECT_EQ(changes, 2);
}

TEST_F(Ribbon, SecurityOptionsAreTheHosts) {
  runCommandObject("CKvSecurityOptionsCmd");
  EXPECT_EQ(securityShown, 1);
}

}  // namespace
