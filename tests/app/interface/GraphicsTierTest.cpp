/*
 * Checks how a graphics tier is found for a machine and how a user's choice is kept. The first
 * test feeds made-up machines to Detect; the second sets tiers in a running app and watches the
 * quality in use, the change event and the stored settings.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/screen/QueltGraphicsTier.h"
#include "app/people/avatars/QueltBlobShadow.h"
#include "base/data/Settings.h"
#include "engine/device/Machine.h"
#include "engine/render/Quality.h"
#include "tests/support/engine/Stage.h"

using Tier = QueltGraphicsTier;

TEST(GraphicsTier, FitsTheDevice) {
  Stage stage;
  struct Case {
    Tier::Family family;
    Machine machine;
    int preset;
  };
  // Neighbouring cases mostly differ in one thing, to show what decides. The same phone chip gets
  // Medium with 6000 of memory and High with 7000, while an older chip with 7000 stays Low. The
  // Intel chip rises from Low to Medium once video memory is known. A software renderer gets Low
  // however much memory there is, on a headset too.
  for (const Case& one : {
           Case{Tier::Phone, {.chip = "Adreno (TM) 740", .memory = 6000, .cores = 8, .mobile = true}, Tier::Medium},
           Case{Tier::Phone, {.chip = "Adreno (TM) 740", .memory = 7000, .cores = 8, .mobile = true}, Tier::High},
           Case{Tier::Phone, {.chip = "Adreno (TM) 530", .memory = 7000, .cores = 8, .mobile = true}, Tier::Low},
           Case{Tier::Phone, {.memory = 6000, .mobile = true, .apple = true}, Tier::High},
           Case{Tier::Phone, {.memory = 3000, .mobile = true}, Tier::Low},
           Case{Tier::Desktop, {.chip = "llvmpipe (LLVM 15.0.6, 256 bits)", .memory = 64000}, Tier::Low},
           Case{Tier::Desktop, {.chip = "NVIDIA GeForce GTX 1050", .videoMemory = 2048}, Tier::Medium},
           Case{Tier::Desktop, {.chip = "Apple M2", .videoMemory = 100}, Tier::High},
           Case{Tier::Desktop, {.chip = "Intel(R) UHD", .memory = 4000}, Tier::Low},
           Case{Tier::Desktop, {.chip = "Intel(R) UHD", .memory = 4000, .videoMemory = 1000}, Tier::Medium},
           Case{Tier::Headset, {.model = "Oculus Quest Pro", .mobile = true}, Tier::High},
           Case{Tier::Headset, {.model = "Oculus Quest 2", .mobile = true}, Tier::Medium},
           Case{Tier::Headset, {.model = "Oculus Quest", .mobile = true}, Tier::Low},
           Case{Tier::Headset, {.model = "Another", .mobile = true}, Tier::Medium},
           Case{Tier::Headset, {.chip = "llvmpipe (LLVM 15.0.6, 256 bits)", .memory = 64000}, Tier::Low},
       }) {
    // Detect looks at the current machine, so the pretended one must be in place first.
    Machine::Pretend(one.machine);
    EXPECT_EQ(Tier::Detect(one.family), one.preset) << one.machine.chip << one.machine.model << one.machine.memory;
  }
}

TEST(GraphicsTier, KeepsWhatTheUserChooses) {
  Stage stage(StartQuelt);
  struct Listener : Object {
    int heard = 0;
    void Hear() { ++heard; }
  };
  Listener listener;
  Tier::Changed().Listen(&listener, &Listener::Hear);
  EXPECT_EQ(Tier::Chosen(), Tier::Auto);
  Tier::Set(Tier::High);
  EXPECT_EQ(Quality::Now().name, "Desktop High");
  EXPECT_FALSE(QueltBlobShadow::Wanted());
  Tier::Set(Tier::Low);
  EXPECT_TRUE(QueltBlobShadow::Wanted());  // people throw no shadows there
  // Two calls of Set that changed the tier, two events; Refresh below must add none.
  EXPECT_EQ(listener.heard, 2);
  Tier::Refresh();  // still the same device
  EXPECT_EQ(listener.heard, 2);
  // The number is written past Set. One beyond the known tiers counts as High, although Low was
  // chosen just before.
  Settings::SetInt("QUELT.GraphicsQuality.Desktop", 9);
  EXPECT_EQ(Tier::Current(), Tier::High);
  // Each kind of device has its own key. Going back to Auto on the desktop must leave the phone's
  // choice alone; if it were erased, the default of -1 would come back.
  Settings::SetInt("QUELT.GraphicsQuality.Phone", 0);
  Tier::Set(Tier::Auto);
  EXPECT_EQ(Tier::Current(), Tier::Detected());
  EXPECT_EQ(Settings::Int("QUELT.GraphicsQuality.Phone", -1), 0);
}
