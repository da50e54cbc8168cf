/*
 * Keeps a bar at the foot of the screen that follows what BenchHand holds. OnFrame compares the
 * held thing with the one the bar was built for: a change, or a new language, clears and rebuilds
 * it, while other frames refresh just the words and the volume. The buttons call BenchHand, and
 * what that changes is picked up here by asking again in later frames. On a headset no canvas is
 * made, so OnFrame returns at once.
 */
#include "app/worlds/practical/BenchBar.h"

#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/panels/ToolButton.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/HoldPress.h"
#include "app/interface/widgets/QueltLayoutFits.h"
#include "app/worlds/practical/BenchHand.h"
#include "app/worlds/practical/ProtocolBoard.h"
#include "app/worlds/practical/SDK_Chimie_PipetteAction.h"
#include "app/worlds/practical/SDK_Chimie_Protocol.h"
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
  // Nothing is rebuilt here: clearing the flag leaves that to the next OnFrame that finds a hand.
  QueltLoc::Changed().Listen(this, [this] { built_ = false; });
}

void BenchBar::OnDestroy() {
  if (canvas_) Destroy(*canvas_);
}

void BenchBar::OnFrame() {
  const BenchHand* hand = BenchHand::Here.Get();
  if (!canvas_ || !hand) return;
  Node* held = hand->Held() ? &hand->Held()->node() : nullptr;
  if (built_ && held == held_.Get()) {
    ShowWords();
    return ShowVolume();
  }
  built_ = true;
  held_ = held;
  // Stays true once something was held, also through a rebuild. From then on the hint gives way
  // whenever there are words to show.
  hasTaken_ = hasTaken_ || held;
  Build();
  ShowWords();
}

void BenchBar::ShowWords() {
  const SDK_Chimie_Protocol* protocol = SDK_Chimie_Protocol::Current.Get();
  // The label for words is made on phones alone, so elsewhere this ends here.
  if (!words_ || !protocol) return;
  const std::string warning = protocol->board ? protocol->board->warning() : "";
  const std::string said = warning.empty() ? std::string(protocol->ToDo()) : warning;
  if (words_->text() == said) return;
  words_->SetText(said);
  words_->node().SetActive(!said.empty());
  words_->node().Get<Quelt::UI::QueltThemedText>()->SetColor(warning.empty() ? ColorRole::TextPrimary
                                                                             : ColorRole::Warning);
  // One knows by now how things are taken.
  if (Node* hint = canvas_->Child("Bar/Hint")) hint->SetActive(said.empty() || !hasTaken_);
}

void BenchBar::Build() {
  CreatorUI::Clear(*canvas_);
  const bool fingers = DeviceManager::IsMobile();
  Image& plate = Factory::Panel(*canvas_, "Bar", ColorRole::Surface, 16);
  PlayPaper::Under(plate.node());
  plate.node().SetLocalScale(One * Quelt::UI::QueltPhoneSize::Growth());
  // Beside what lies open, and above the bar of a board. What is said stands above it.
  Quelt::UI::ScreenPieces::Add(plate.box(),
                               {.rank = Quelt::UI::ScreenRank::Stick,
                                .spots = {{.corner = {0.5f, 0}, .inwards = {0, 28}, .aside = 300, .up = 400}}});
  const bool isPhone = Quelt::UI::QueltPhoneSize::IsPhone();
  constexpr Padding Around{14, 14, 10, 10};
  if (isPhone)
    Factory::Column(plate, 6, Around, Align::MiddleCenter).SetExpand(false, false);
  else
    Factory::Row(plate, 10, Around, Align::MiddleCenter);
  plate.node().Add<ContentFitter>([](ContentFitter& fit) {
    fit.SetWidth(ContentFitter::Preferred);
    fit.SetHeight(ContentFitter::Preferred);
  });
  BenchHand* hand = BenchHand::Here.Get();
  if (isPhone) {
    constexpr float Widest = 780;
    words_ = CreatorUI::Words(plate, "", TextRole::BodyStrong);
    words_->SetAlign(AlignX::Center, AlignY::Middle);
    words_->node().Need<LayoutSize>();  // which this sets
    words_->node().Add<Quelt::UI::QueltClampWidth>().max = Widest;
    words_->node().SetActive(false);
  }
  if (!held_) {
    CreatorUI::Label(plate, fingers ? "practical.hint.tap" : "practical.hint.click").node().name = "Hint";
    return;
  }
  Node& tools = isPhone ? CreatorUI::Row(plate, "Tools", 10, -1, Align::MiddleCenter).node() : plate.node();
  const auto add = [&](const char* text, const char* icon, void (BenchHand::*act)(), const std::string& key = {}) {
    KeyButton(tools, text, icon, key, {hand, act});
  };
  if (held_->Get<SDK_Chimie_PipetteAction>()) {
    for (const float way : {-1.0f, 1.0f}) {
      // The label is made at the start of the second pass, which puts it between the two buttons.
      // With shown_ at -1, ShowVolume fills it in a later frame even if the volume is the same as
      // before the rebuild.
      if (way > 0) {
        volume_ = Ref<Label>(CreatorUI::Words(tools, "", TextRole::BodyStrong));
        volume_->SetAlign(AlignX::Center, AlignY::Middle).SetEvenDigits(true).SetWrap(false);
        Factory::Size(*volume_, 86);
        shown_ = -1;
      }
      QueltButton& button = CreatorUI::IconButton(tools, way < 0 ? "Less" : "More", way < 0 ? "remove" : "add",
                                                  way < 0 ? "practical.less" : "practical.more", {});
      button.node().Add<HoldPress>([way](HoldPress& press) {
        // The sign gives the direction, the time the strength: Less sends -0.4 after 0.3 seconds
        // and -1 from half a second on. The hand keeps the last value and applies it each frame,
        // so letting go has to send 0.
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
  // The exchange stores the new volume while comparing it with the old one, so the text is written
  // when it changed. The checks before it must stay first: without a label, shown_ would be marked
  // as written too early.
  if (!pipette || !volume_ || std::exchange(shown_, pipette->Capacity()) == pipette->Capacity()) return;
  volume_->SetText(pipette->Shown());
}
