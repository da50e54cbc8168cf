#include "app/room/WalkHint.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltStandingNotice.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/room/QueltReactionWheel.h"
#include "base/Settings.h"
#include "engine/input/Keyboard.h"
#include "engine/scene/Clock.h"

using namespace Quelt::UI;

namespace {
constexpr std::string_view KnowsHowToWalk = "QUELT.KnowsHowToWalk", Notice = "walk";
constexpr double Patience = 4;         // seconds in which most have found it out
constexpr float Far = 1, Turned = 25;  // metres and degrees that count
constexpr char32_t WalkGlyph = 0xE536, LookGlyph = 0xE8F4;

// News, and what an agent does, are more urgent.
bool OthersStandThere() {
  float below = ScreenPlaces::NewsReach(0);
  (*QueltStandingNotice::Others)(0, below);
  return below > 0;
}

// On a phone that isn't much wider than high, the panels beside the rail reach below it.
bool HidesPanel() {
  const Rect place{0.38f, 0.86f, 0.24f, 0.04f};  // shares of the screen
  return DeviceManager::IsMobile() && !ScreenPlaces::IsFree(ScreenPlaces::AreaOfShare(place), ScreenPlace::News);
}
}  // namespace

void WalkHint::OnFrame() {
  const auto& person = node().Need<PlayerNetworkSetup>();
  const CameraOrbit* view = CameraOrbit::Current();
  if (!person.mine || DeviceManager::IsHeadset() || Settings::Int(KnowsHowToWalk, 0)) return SetEnabled(false);
  if (!person.avatarLoaded || !view) return;
  if (!from_) {
    from_ = node().position();
    turned_ = view->xDeg;
    since_ = Clock::RealTime();
  }
  const bool walked = Distance(*from_, node().position()) > Far, looked = std::abs(view->xDeg - turned_) > Turned;
  if (walked && looked) {
    Settings::SetInt(KnowsHowToWalk, 1);
    Settings::Save();
    return SetEnabled(false);
  }
  // People who arrange the space, write scripts or read don't need the hint, but its place. Others may not walk now.
  const bool busy = EditMode::IsOn() || !PlayerMovement::MayWalk() || QueltPointerMode::IsHeld() || ScreenBusy::Now() ||
                    QueltReactionWheel::IsOpen() || OthersStandThere() || HidesPanel();
  if (busy)
    Hide();
  else if (shown_ != std::pair(walked, looked) && Clock::RealTime() - since_ > Patience)
    Show(walked, looked);
}

void WalkHint::OnDisable() { Hide(); }

void WalkHint::Hide() {
  if (std::exchange(shown_, std::nullopt)) QueltStandingNotice::Lower(Notice);
}

void WalkHint::Show(bool walked, bool looked) {
  shown_ = {walked, looked};
  QueltLoc::Arguments keys;
  for (Key key : {Key::W, Key::A, Key::S, Key::D}) keys.push_back(Keyboard::Label(key));
  const std::string walk = QueltLoc::Get("world.walk", keys), look = QueltLoc::Get("world.look");
  if (walked) return QueltStandingNotice::Raise(Notice, LookGlyph, look);
  QueltStandingNotice::Raise(Notice, WalkGlyph, walk, looked ? "" : look);
}
