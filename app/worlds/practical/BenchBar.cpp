#include "app/worlds/practical/BenchBar.h"

#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/ToolButton.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/HoldPress.h"
#include "app/worlds/practical/BenchHand.h"
#include "app/worlds/practical/SDK_Chimie_PipetteAction.h"
#include "app/worlds/practical/SDK_Chimie_Tubeessai.h"
#include "engine/input/Keyboard.h"

using namespace Quelt::Creator;
using Quelt::UI::HoldPress;
using Factory = Quelt::UI::QueltUIFactory;

namespace {

constexpr double Short = 0.5;             // seconds: who holds the button longer changes the volume faster
constexpr float Slight = 0.4f, Full = 1;  // as a stick says it

void ChangeVolume(float way) {
  if (BenchHand* hand = BenchHand::Here.Get()) hand->SetVolume(way);
}

}  // namespace

void BenchBar::OnCreate() {
  if (!DeviceManager::IsHeadset()) canvas_ = CreatorUI::Canvas("PracticalBar", Order, false).node();
  QueltLoc::Changed().Listen(this, [this] { built_ = false; });
}

void BenchBar::OnDestroy() {
  if (canvas_) Destroy(*canvas_);
}

void BenchBar::OnFrame() {
  const BenchHand* hand = BenchHand::Here.Get();
  if (!canvas_ || !hand) return;
  Node* held = hand->Held() ? &hand->Held()->node() : nullptr;
  if (built_ && held == held_.Get()) return ShowVolume();
  built_ = true;
  held_ = held;
  Build();
}

void BenchBar::Build() {
  CreatorUI::Clear(*canvas_);
  const bool fingers = DeviceManager::IsMobile();
  Image& plate = Factory::Panel(*canvas_, "Bar", ColorRole::Surface, 16);
  plate.node().SetLocalScale(One * Quelt::UI::QueltPhoneSize::Growth());
  // Beside what lies open, and above the bar of a board. What is said stands above it.
  Quelt::UI::ScreenPieces::Add(plate.box(),
                               {.rank = Quelt::UI::ScreenRank::Stick,
                                .spots = {{.corner = {0.5f, 0}, .inwards = {0, 28}, .aside = 300, .up = 400}}});
  Factory::Row(plate, 10, {14, 14, 10, 10}, Align::MiddleCenter);
  plate.node().Add<ContentFitter>([](ContentFitter& fit) {
    fit.SetWidth(ContentFitter::Preferred);
    fit.SetHeight(ContentFitter::Preferred);
  });
  BenchHand* hand = BenchHand::Here.Get();
  if (!held_) {
    CreatorUI::Label(plate, fingers ? "practical.hint.tap" : "practical.hint.click");
    return;
  }
  const auto add = [&](const char* text, const char* icon, void (BenchHand::*act)(), const std::string& key = {}) {
    KeyButton(plate, text, icon, key, {hand, act});
  };
  if (held_->Get<SDK_Chimie_PipetteAction>()) {
    for (const float way : {-1.0f, 1.0f}) {
      if (way > 0) {
        volume_ = Ref<Label>(CreatorUI::Words(plate, "", TextRole::BodyStrong));
        volume_->SetAlign(AlignX::Center, AlignY::Middle).SetEvenDigits(true).SetWrap(false);
        Factory::Size(*volume_, 86);
        shown_ = -1;
      }
      QueltButton& button = CreatorUI::IconButton(plate, way < 0 ? "Less" : "More", way < 0 ? "remove" : "add",
                                                  way < 0 ? "practical.less" : "practical.more", {});
      button.node().Add<HoldPress>([way](HoldPress& press) {
        press.held = [way](double seconds) { ChangeVolume(way * (seconds < Short ? Slight : Full)); };
        press.up = [] { ChangeVolume(0); };
      });
    }
    add("practical.tipOff", "download", &BenchHand::UseHeld, Keyboard::Label(Key::O));
  } else if (held_->Get<SDK_Chimie_Tubeessai>()) {
    add("practical.cap", "lock_open", &BenchHand::UseHeld, Keyboard::Label(Key::O));
    add("practical.turn", "sync", &BenchHand::TurnOver, Keyboard::Label(Key::R));
  }
  add("practical.putBack", "undo", &BenchHand::PutBack);
}

// ---- the volume

void BenchBar::ShowVolume() {
  const auto* pipette = held_ ? held_->Get<SDK_Chimie_PipetteAction>() : nullptr;
  if (!pipette || !volume_ || std::exchange(shown_, pipette->Capacity()) == pipette->Capacity()) return;
  volume_->SetText(pipette->Shown());
}
