/*
 * Shows a calculator and turns clicks, touches and typed characters into named keys for one Sum.
 * Open picks a place by device and hands a parent node to Build, which lays out the display and
 * the rows of keys. Buttons and keyboard both end in Press, which feeds the Sum, passes a result
 * to QueltKit and redraws the display through Show. The Sum lives outside the component, so
 * rebuilding or closing the card loses no input. Until OnCreate has set instance_, Open does
 * nothing.
 */
#include "app/activity/kit/KitCalculator.h"

#include "app/activity/clues/KitTools.h"
#include "app/activity/kit/KitParts.h"
#include "app/activity/kit/KitWindow.h"
#include "app/activity/kit/QueltKit.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/network/hub/QueltSessions.h"
#include "app/room/QueltSharedHud.h"
#include "engine/input/Input.h"
#include "engine/interface/canvas/Group.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// In front of the notebook's own dialogs too: PickLink uses ModalOrder + 7, this canvas + 20.
constexpr int OverWindows = CreatorUI::ModalOrder + 20;

PerPerson<Sum> sum;

constexpr float KeyGap = 6;

char Comma() { return QueltLoc::Language() == "fr" ? ',' : '.'; }

}  // namespace

void KitCalculator::Boot() { Scenes::Kept().Add("QueltKitCalculator").Add<KitCalculator>(); }

void KitCalculator::OnCreate() {
  instance_ = this;
  QueltLoc::Changed().Listen(Action<>(this, [this] {  // its comma too
    if (!card_) return;
    // Build puts a Group on its own column, so the nearest Group above the display is that column,
    // and its parent is the node Build was given. Without that Group the new calculator couldn't
    // find its old place.
    Node& body = *screen_->node().Above<Group>()->node().parent();
    CreatorUI::Clear(body);
    Build(body);
  }));
}

void KitCalculator::Open() {
  if (!instance_ || !QueltKit::HasTool(KitSettings::Calculator)) return;
  KitWindow::Close();
  if (DeviceManager::IsMobile()) return OpenOverWindow();  // below the map there is no room for all its keys
  if (DeviceManager::IsHeadset()) {                        // who wears one sees no cards at the edges
    OpenOverWindow();
    // OpenOverWindow repeats the checks made above, so card_ is set by now. The box is found by
    // the name it gets there, and moves from the right edge to the middle.
    Box& alone = *instance_->card_->Child("Card")->Get<Box>();
    return (void)alone.SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
  }
  // card_ holds one card, so an open one goes before the next is made.
  Close();
  UI::ScreenCard& card = UI::ScreenPlaces::Add(UI::ScreenPlace::RightAlone, "QueltKitCalculator");
  instance_->card_ = card.node();
  PlayPaper::Under(card.body());
  instance_->Build(card.body());
}

void KitCalculator::OpenOverWindow() {
  if (!instance_ || !QueltKit::HasTool(KitSettings::Calculator)) return;
  Close();
  Canvas& canvas = CreatorUI::Canvas("QueltKitCalculator", OverWindows);
  canvas.node().Add<UI::QueltPaper>().window = true;  // as the notebook below it
  Box& card = CreatorUI::Card(canvas, "Card", ColorRole::Background, 18, UI::QueltPhoneSize::IsPhone() ? 10 : 16, 10);
  card.SetAnchors({1, 0.5f}).SetPivot({1, 0.5f}).SetAnchoredPosition({-32, 0});
  card.SetSizeDelta({UI::QueltPhoneSize::IsPhone() ? 400.0f : 320.0f, 100});
  card.node().Need<ContentFitter>().SetHeight(ContentFitter::Preferred);
  if (DeviceManager::IsMobile()) {
    constexpr float Top = 98;  // over all of the map, not half of it
    // Anchor and pivot both move to the top right corner, so the card grows downwards from there
    // as its fitter sets the height.
    card.SetAnchors({1, 1}).SetPivot({1, 1}).SetAnchoredPosition({-UI::QueltSharedHud::Corner(0).x, -Top});
    UI::ScreenPieces::Add(card, {.covers = true});
  }
  instance_->card_ = canvas.node();
  instance_->Build(card);
}

// Clearing card_ makes IsOpen false at once, so a second call finds nothing to do.
void KitCalculator::Close() {
  if (!IsOpen()) return;
  instance_->card_->SetActive(false);
  Destroy(*instance_->card_);
  instance_->card_ = nullptr;
}

void KitCalculator::Build(Node& parent) {
  // On a small screen it still fits below the map, and on a phone above the stick.
  const bool narrow = parent.Above<::Canvas>()->Root().node().Get<Box>()->width() < UI::QueltUiScale::Narrow;
  const bool phone = UI::QueltPhoneSize::IsPhone(), tight = DeviceManager::IsMobile() || narrow;
  // Apart is asked for the distance from one key to the next, 68 + 6 = 74, and the gap is taken
  // off again to leave the key itself. Other mobile devices get 46 even on a narrow canvas, as
  // they are tested first.
  const float keyHeight = phone                       ? UI::QueltFingerSize::Apart(parent, 68 + KeyGap) - KeyGap
                          : DeviceManager::IsMobile() ? 46
                          : narrow                    ? 38
                                                      : 48;
  Node& body = CreatorUI::Column(parent, "Calculator", tight ? 6 : 10).node();
  body.Add<Group>();
  // On phones, keys for fingers need the room of the heading.
  Box& head = CreatorUI::Row(body, "Head", 8, phone ? keyHeight : 30);
  if (!phone) Factory::Size(CreatorUI::Overline(head, "kit.tool.calculator"), -1, 24, 1);

  // A phone has the display in the heading row, beside the button that closes, which saves a row.
  Box& display = CreatorUI::Card(phone ? head : body, "Display", ColorRole::SurfaceSunken, 10, tight ? 6 : 12, 0);
  Factory::Size(display, -1, tight ? 58 : 76, 1);
  QueltButton& close = CreatorUI::IconButton(head, "Close", "close", "kit.calc.close.tip", &KitCalculator::Close,
                                             phone ? ControlSize::Medium : ControlSize::Small);
  if (phone) Factory::Size(close, 48, keyHeight);
  above_ = CreatorUI::Words(display, "", TextRole::Caption, ColorRole::TextMuted);
  screen_ = CreatorUI::Words(display, "0", TextRole::Title);
  for (Label* line : {above_.Get(), screen_.Get()})
    line->SetWrap(false).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Right, AlignY::Middle);

  const std::string comma(1, Comma());
  // Above the stick of a phone, there is room for four rows of keys that a finger hits.
  const std::vector<std::vector<std::string>> usual{
      {"C", "back", "÷", "×"}, {"7", "8", "9", "−"}, {"4", "5", "6", "+"}, {"1", "2", "3", "="}, {"0", comma, "%"}},
      low{{"7", "8", "9", "÷", "C"}, {"4", "5", "6", "×", "back"}, {"1", "2", "3", "−", "%"}, {"0", comma, "+", "="}};
  // Both layouts hold the same 19 keys, in five rows of four columns or four rows of five. As 0 is
  // two columns wide, the last rows come to 2 + 1 + 1 = 4 and 2 + 1 + 1 + 1 = 5.
  for (const std::vector<std::string>& line : phone ? low : usual) {
    Box& row = CreatorUI::Row(body, "Keys", KeyGap, keyHeight);
    row.node().Get<RowLayout>()->SetExpand(true, false);
    // Off phones a key is at most 44 high, even in a row of 46 or 48.
    for (const std::string& key : line) BuildKey(row, key, phone ? keyHeight : std::min(keyHeight, 44.0f));
  }
  if (!tight && !DeviceManager::IsHeadset()) CreatorUI::Hint(body, "kit.calc.hint");
  Show();
}

void KitCalculator::BuildKey(Node& row, const std::string& key, float height) {
  const Action<> press{this, [this, key] { Press(key); }};
  QueltButton& button =
      key == "back"
          ? CreatorUI::IconButton(row, "", "backspace", "kit.calc.back.tip", press, ControlSize::Medium,
                                  ButtonVariant::Secondary)
          : CreatorUI::Button(row, "", key == "=" ? ButtonVariant::Primary : ButtonVariant::Secondary, "", press);
  button.node().name = "Key_" + key;
  // Keys stand in columns: each begins with the same width, whatever its sign needs, and 0 with that of two and their
  // gap.
  constexpr float Least = 40;
  const float columns = key == "0" ? 2 : 1;
  Factory::FillWidth(button, columns);
  // For 0 this is 2 * 40 + 6 = 86, for the others 40.
  Factory::Size(button, columns * Least + (columns - 1) * KeyGap, height);
  if (key == "back") return;
  button.label->SetText(key).SetSize(22);
  // A sign such as ÷ has several bytes in UTF-8, but its first is neither a digit nor a comma, so
  // looking at one byte is enough.
  const bool counts = key[0] >= '0' && key[0] <= '9';
  if (key != "=" && !counts && key[0] != Comma())
    KitParts::Tint(*button.label, UI::QueltPaper::At(row, ColorRole::Accent));
}

void KitCalculator::Show() {
  screen_->SetText(sum->typed().empty() ? "0" : sum->typed());
  // A failure is told before the sum is looked at, and an empty sum leaves the line empty instead
  // of showing a lone equals sign.
  above_->SetText(sum->failed() ? QueltLoc::Get("kit.calc.error") : sum->above().empty() ? "" : sum->above() + " =");
}

void KitCalculator::Press(const std::string& key) {
  // The sum takes the key even when no card is there to show it. A key that gives no result is
  // neither kept in the kit nor recorded.
  if (const std::optional<double> result = sum->Press(key, Comma())) {
    QueltKit::SetResult(*result);
    QueltSessions::Record({.sys = "kit", .type = "calc", .data = Json{{"sum", sum->above()}, {"value", *result}}});
  }
  if (card_) Show();
}

void KitCalculator::OnFrame() {
  // Closing comes first, so that TakeText sees it and gives typed text back in the same frame.
  if (IsOpen() && (EditMode::IsOn() || !QueltKit::HasTool(KitSettings::Calculator))) Close();
  TakeText();
  if (takesText_) ReadKeys();
}

// Which key prints a plus depends on the keyboard: as for text fields, the system says what was typed. A field that
// begins to take text asks for itself.
void KitCalculator::TakeText() {
  const bool typing = Editing::EditTypingFocus::Active(), takes = IsOpen() && DeviceManager::IsDesktop() && !typing;
  // Input hears of changes, not of each frame. When a text field takes over, takes falls to false
  // without a call, since switching text off here would take it from that field. Once the field is
  // done, text is asked for again.
  if (std::exchange(takesText_, takes) != takes && !typing) Input::TakeText(takes);
}

void KitCalculator::ReadKeys() {
  if (Keyboard::WentDown(Key::Escape)) {
    Keyboard::Take(Key::Escape);
    return Close();
  }
  // The loop walks over a copy, so taking keys or pressing them can't change the list under it.
  const std::vector<Keyboard::Stroke> strokes(Keyboard::Strokes().begin(), Keyboard::Strokes().end());
  // Digits choose things in the bag too, and signs turn or zoom something elsewhere: nobody else hears them.
  for (int digit = 0; digit < 10; ++digit) Keyboard::Take(static_cast<Key>(static_cast<int>(Key::Digit1) + digit));
  Key printed = Key::None;
  for (const Keyboard::Stroke& stroke : strokes) {
    // A stroke can carry text without a key. Its text is then put down to the last key before it,
    // and that key is the one taken.
    if (stroke.key != Key::None) printed = stroke.key;
    if (stroke.key == Key::Backspace || stroke.key == Key::Delete) {
      Keyboard::Take(stroke.key);
      Press(stroke.key == Key::Delete ? "C" : "back");
    } else if ((stroke.key == Key::Enter || stroke.key == Key::PadEnter) && !stroke.repeated) {
      // A held Enter repeats, but counts as one equals sign.
      Keyboard::Take(stroke.key);
      Press("=");
    }
    if (Type(stroke.text)) Keyboard::Take(printed);
  }
}

bool KitCalculator::Type(std::string_view text) {
  struct Sign {
    std::string_view typed, key;
  };
  static constexpr Sign Signs[]{{"+", "+"}, {"-", "−"}, {"−", "−"}, {"*", "×"}, {"×", "×"},
                                {"/", "÷"}, {":", "÷"}, {"÷", "÷"}, {"=", "="}, {"%", "%"}};
  bool counts = false;
  // This steps by bytes, not characters. A sign of several bytes matches at its first byte and its
  // other bytes match nothing, so × is pressed once. Point and comma both become the comma of the
  // language: 3,5 typed in English presses 3, a point and 5.
  for (; !text.empty(); text.remove_prefix(1)) {
    const auto sign = std::ranges::find_if(Signs, [&](const Sign& one) { return text.starts_with(one.typed); });
    std::string key;
    if (sign != std::end(Signs))
      key = sign->key;
    else if (text[0] == '.' || text[0] == ',')
      key = Comma();
    else if (text[0] >= '0' && text[0] <= '9')
      key = text[0];
    if (key.empty()) continue;
    Press(key);
    counts = true;
  }
  return counts;
}

}  // namespace Quelt::Creator
