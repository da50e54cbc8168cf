#include "app/activity/kit/KitCalculator.h"

#include "app/activity/clues/KitTools.h"
#include "app/activity/kit/KitParts.h"
#include "app/activity/kit/KitWindow.h"
#include "app/activity/kit/QueltKit.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/DeviceManager.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/making/hub/QueltSessions.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/canvas/Group.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr int OverWindows = CreatorUI::ModalOrder + 20;

PerPerson<Sum> sum;

// Nobody else hears it: digits choose things in the bag too.
bool Struck(Key key) {
  if (!Keyboard::WentDown(key)) return false;
  Keyboard::Take(key);
  return true;
}

char Comma() { return QueltLoc::Language() == "fr" ? ',' : '.'; }

}  // namespace

void KitCalculator::Boot() { Scenes::Kept().Add("QueltKitCalculator").Add<KitCalculator>(); }

void KitCalculator::OnCreate() {
  instance_ = this;
  QueltLoc::Changed().Listen(Action<>(this, [this] {  // its comma too
    if (!card_) return;
    Node& body = *screen_->node().Above<Group>()->node().parent();
    CreatorUI::Clear(body);
    Build(body);
  }));
}

void KitCalculator::Open() {
  if (!instance_ || !QueltKit::HasTool(KitSettings::Calculator)) return;
  KitWindow::Close();
  if (DeviceManager::IsHeadset()) {  // who wears one sees no cards at the edges
    OpenOverWindow();
    Box& alone = *instance_->card_->Child("Card")->Get<Box>();
    return (void)alone.SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
  }
  Close();
  UI::ScreenCard& card = UI::ScreenPlaces::Add(UI::ScreenPlace::RightAlone, "QueltKitCalculator");
  instance_->card_ = card.node();
  instance_->Build(card.body());
}

void KitCalculator::OpenOverWindow() {
  if (!instance_ || !QueltKit::HasTool(KitSettings::Calculator)) return;
  Close();
  Canvas& canvas = CreatorUI::Canvas("QueltKitCalculator", OverWindows);
  Box& card = CreatorUI::Card(canvas, "Card", ColorRole::Surface, 18, 16, 10);
  card.SetAnchors({1, 0.5f}).SetPivot({1, 0.5f}).SetAnchoredPosition({-32, 0}).SetSizeDelta({320, 100});
  card.node().Need<ContentFitter>().SetHeight(ContentFitter::Preferred);
  instance_->card_ = canvas.node();
  instance_->Build(card);
}

void KitCalculator::Close() {
  if (!IsOpen()) return;
  instance_->card_->SetActive(false);
  Destroy(*instance_->card_);
  instance_->card_ = nullptr;
}

void KitCalculator::Build(Node& parent) {
  Node& body = CreatorUI::Column(parent, "Calculator", 10).node();
  body.Add<Group>();
  Box& head = CreatorUI::Row(body, "Head", 8, 30);
  Factory::Size(CreatorUI::Overline(head, "kit.tool.calculator"), -1, 24, 1);
  CreatorUI::IconButton(head, "Close", "close", "kit.calc.close.tip", &KitCalculator::Close, ControlSize::Small);

  Box& display = CreatorUI::Card(body, "Display", ColorRole::SurfaceSunken, 10, 12, 0);
  Factory::Size(display, -1, 76, 1);
  above_ = CreatorUI::Words(display, "", TextRole::Caption, ColorRole::TextMuted);
  screen_ = CreatorUI::Words(display, "0", TextRole::Title);
  for (Label* line : {above_.Get(), screen_.Get()})
    line->SetWrap(false).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Right, AlignY::Middle);

  const std::string comma(1, Comma());
  for (const std::initializer_list<std::string> line : {std::initializer_list<std::string>{"C", "back", "÷", "×"},
                                                        {"7", "8", "9", "−"},
                                                        {"4", "5", "6", "+"},
                                                        {"1", "2", "3", "="},
                                                        {"0", comma, "%"}}) {
    Box& row = CreatorUI::Row(body, "Keys", 6, 48);
    row.node().Get<RowLayout>()->SetExpand(true, false);
    for (const std::string& key : line) BuildKey(row, key);
  }
  if (!DeviceManager::IsMobile() && !DeviceManager::IsHeadset()) CreatorUI::Hint(body, "kit.calc.hint");
  Show();
}

void KitCalculator::BuildKey(Node& row, const std::string& key) {
  const Action<> press{this, [this, key] { Press(key); }};
  QueltButton& button =
      key == "back"
          ? CreatorUI::IconButton(row, "", "backspace", "kit.calc.back.tip", press, ControlSize::Medium,
                                  ButtonVariant::Secondary)
          : CreatorUI::Button(row, "", key == "=" ? ButtonVariant::Primary : ButtonVariant::Secondary, "", press);
  button.node().name = "Key_" + key;
  Factory::FillWidth(button, key == "0" ? 2.15f : 1);  // it has the room of two
  if (key == "back") return;
  button.label->SetText(key).SetSize(22);
  const bool counts = key[0] >= '0' && key[0] <= '9';
  if (key != "=" && !counts && key[0] != Comma()) KitParts::Tint(*button.label, CreatorUI::C(ColorRole::Accent));
}

void KitCalculator::Show() {
  screen_->SetText(sum->typed().empty() ? "0" : sum->typed());
  above_->SetText(sum->failed() ? QueltLoc::Get("kit.calc.error") : sum->above().empty() ? "" : sum->above() + " =");
}

void KitCalculator::Press(const std::string& key) {
  if (const std::optional<double> result = sum->Press(key, Comma())) {
    QueltKit::SetResult(*result);
    QueltSessions::Record({.sys = "kit", .type = "calc", .data = Json{{"sum", sum->above()}, {"value", *result}}});
  }
  if (card_) Show();
}

void KitCalculator::OnFrame() {
  if (!IsOpen()) return;
  if (EditMode::IsOn() || !QueltKit::HasTool(KitSettings::Calculator)) return Close();
  if (!DeviceManager::IsMobile() && !Editing::EditTypingFocus::Active()) ReadKeys();
}

void KitCalculator::ReadKeys() {
  if (Keyboard::WentDown(Key::Escape)) {
    Keyboard::Take(Key::Escape);
    return Close();
  }
  struct Typed {
    const char* key;
    std::initializer_list<Key> by;
  };
  const std::string comma(1, Comma());
  for (const Typed& typed : {Typed{"+", {Key::PadPlus}},
                             {"−", {Key::PadMinus, Key::Minus}},
                             {"×", {Key::PadMultiply}},
                             {"÷", {Key::PadDivide, Key::Slash}},
                             {"=", {Key::PadEnter, Key::Enter, Key::Equals}},
                             {"back", {Key::Backspace}},
                             {"C", {Key::Delete}},
                             {comma.c_str(), {Key::Comma, Key::Period, Key::PadPeriod}}}) {
    for (const Key key : typed.by) {
      if (Struck(key)) Press(typed.key);
    }
  }
  for (int digit = 0; digit < 10; ++digit) {
    const int from = (digit + 9) % 10;  // the nought comes last on a keyboard
    if (Struck(static_cast<Key>(static_cast<int>(Key::Digit1) + from)) ||
        Struck(static_cast<Key>(static_cast<int>(Key::Pad1) + from)))
      Press(std::to_string(digit));
  }
}

}  // namespace Quelt::Creator
