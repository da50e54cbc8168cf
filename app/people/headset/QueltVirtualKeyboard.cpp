/*
 * Builds a floating keyboard out of ordinary buttons and writes into whichever text field
 * currently takes the typing. Each frame OnFrame looks for such a field through the selection,
 * remembers it as the target, opens or closes the board, lets it follow the wearer and refreshes
 * the line of preview. The keys are rebuilt whenever a page is shown, and their actions act on the
 * target, which may vanish at any time and is therefore checked at each press. SetOpen, Place and
 * Follow share the record of where the board was last placed; Follow compares against it to decide
 * when to glide.
 */
#include "app/people/headset/QueltVirtualKeyboard.h"

#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "base/AlongGround.h"
#include "base/Text.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/interface/canvas/KeepsSelection.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/OverWorld.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Scene.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

// Metres for one unit of the canvas: 0.9 / 1160 is about 0.00078, so a key of 88 units is nearly 7
// cm wide.
constexpr float Scale = QueltVirtualKeyboard::MetresWide / QueltVirtualKeyboard::UnitsWide;
constexpr float LetterSize = 30, IconSize = 44;

// The letters by page, row and key.
constexpr std::string_view Keys[3][3] = {
    {"qwertyuiop", "asdfghjkl", "zxcvbnm,."},
    {"1234567890", "@#&_-()/'", "\"?!:;+=*%"},
    {"àâäéèêëîïô", "ùûüçœæ€«»", "ÀÉÈÇÔ-',."},
};

// A wide key also covers the gaps that the single keys in its place would have had: 1.6 keys give
// 88 * 1.6 + 8 * 0.6 = 145.6 units. Nothing gets narrower than one key.
float WidthOf(float keys) {
  using Board = QueltVirtualKeyboard;
  return std::max(Board::KeySize, Board::KeySize * keys + Board::Gap * (keys - 1));
}

void Prepare(QueltButton& key, float keysWide) {
  key.forKeys = false;
  if (auto* lock = key.node().Get<QueltPressLock>()) lock->cooldown = 0;  // keys are struck in quick succession
  Factory::Size(key, WidthOf(keysWide), QueltVirtualKeyboard::KeySize);
}

}  // namespace

QueltVirtualKeyboard& QueltVirtualKeyboard::Create(QueltVirtualScreen& screen, Node& head) {
  if (!Instance.Get()) {
    Node& node = Scenes::Kept().Add("QueltVirtualKeyboard");
    node.layer = static_cast<uint8_t>(Layers::Number("UI"));
    Instance = node.Add<QueltVirtualKeyboard>();
    Instance->head_ = head;
    Instance->Build();
  }
  // Set on every call, since a later call may bring another screen or head to the keyboard that is
  // already there.
  Instance->screen_ = screen;
  Instance->head_ = head;
  return *Instance;
}

// Makes the frame of the keyboard only. The rows stay empty until SetOpen(true) shows the first
// page.
void QueltVirtualKeyboard::Build() {
  node().Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.SetOrder(1050);
    canvas.textSharpness = 3;
  });
  OverWorld::Set(node(), true);
  node().Need<Box>().SetSize({UnitsWide, 420});
  node().SetLocalScale(One * Scale);
  node().Add<RayTester>();
  node().Add<KeepsSelection>();
  const float radius = QueltThemes::Current() ? QueltThemes::Current()->metrics.radiusLarge : 16;
  Image& board = Factory::Panel(node(), "Board", ColorRole::SurfaceSunken, radius);
  board.box().SetAnchors({0.5f, 0.5f}).SetSize({UnitsWide, 420});
  Factory::Column(board, Gap, {18, 18, 18, 18}, Align::UpperCenter);
  // The height comes from the preview and the rows, so the 420 set above is only where it starts.
  board.node().Add<ContentFitter>().SetHeight(ContentFitter::Fit::Preferred);
  Image& edge = Factory::Outline(board, "Edge", ColorRole::Border, radius);
  Factory::Stretch(edge.box());
  // The edge is a child of the column as well. Without this it would take a place among the
  // preview and the rows instead of lying around them.
  edge.node().Need<LayoutSize>().SetIgnored(true);
  board_ = board.node();
  Image& preview = Factory::Panel(board, "Preview", ColorRole::Surface, radius - 6);
  Factory::Size(preview, UnitsWide - 36, 60);
  Label& text = Factory::Text(preview, "Text", TextRole::Body, {}, {}, Align::MiddleLeft);
  text.box().Fill(22, 0, 22, 0);
  if (auto* style = text.node().Get<QueltThemedText>()) style->keepAuthoredSize = true;
  // Tags are on because ShowPreview colours the caret and the hint with them, which is why it has
  // to guard whatever the user wrote.
  text.SetSize(LetterSize).SetWrap(false).SetOverflow(Overflow::Ellipsis).SetTags(true);
  preview_ = text;
  Box& rows = Factory::Rect(board, "Rows");
  Factory::Column(rows, Gap, {}, Align::UpperCenter);
  rows_ = rows.node();
  // Needs board_, so it comes after the board is made.
  SetOpen(false);
}

// ---- its keys

Node& QueltVirtualKeyboard::AddRow(int number) {
  Box& row = Factory::Rect(*rows_, "Row" + std::to_string(number));
  Factory::Row(row, Gap, {}, Align::MiddleCenter);
  Factory::Size(row, -1, KeySize);
  return row;
}

QueltButton& QueltVirtualKeyboard::AddKey(Node& row, std::string name, std::string_view words, float keysWide,
                                          Action<> press) {
  QueltButton& key = Factory::Button(row, std::move(name), {}, ButtonVariant::Secondary, ControlSize::Large);
  if (auto* style = key.label->node().Get<QueltThemedText>()) style->keepAuthoredSize = true;
  key.label->SetSize(LetterSize).SetTags(false).SetText(words);
  Prepare(key, keysWide);
  key.clicked.Listen(std::move(press));
  return key;
}

QueltButton& QueltVirtualKeyboard::AddIcon(Node& row, std::string name, std::string_view icon, std::string_view tooltip,
                                           float keysWide, Action<> press) {
  QueltButton& key =
      Factory::IconButton(row, std::move(name), 0, tooltip, ControlSize::Large, ButtonVariant::Secondary);
  if (Image* picture = key.ShowPicture(icon)) picture->box().SetSize({IconSize, IconSize});
  Prepare(key, keysWide);
  if (press) key.clicked.Listen(std::move(press));
  return key;
}

// Throws away the rows of the old page and makes those of page_, then the last row, which is the
// same on all pages but for the words on its two page keys.
void QueltVirtualKeyboard::BuildPage() {
  // Walks a copy of the list, so that taking rows away can't disturb the loop. They are hidden at
  // once and no longer take up room beside the new ones.
  for (Node* row : std::vector(rows_->children().begin(), rows_->children().end())) {  // a key of theirs may be at work
    row->SetActive(false);
    Destroy(*row);
  }
  // These point at labels of the rows just given up. Shift gets its new key in the third row
  // below.
  letters_.clear();
  for (int row = 0; row < 3; ++row) {
    Node& holder = AddRow(row + 1);
    if (row == 2) {
      shiftKey_ = AddIcon(holder, "Shift", "keyboard_capslock", "keyboard.shift", 1.6f,
                          {this, &QueltVirtualKeyboard::ToggleShift});
    }
    // Goes by character and not by byte: an accented letter takes several bytes in the string.
    for (char32_t character : Text::Characters(Keys[static_cast<int>(page_)][row])) {
      std::string letter;
      Text::Add(letter, character);
      // The letter is copied into the action, while shift_ is read at the press, so a change of
      // shift needs no new keys.
      QueltButton& key = AddKey(holder, "Key_" + letter, letter, 1,
                                Action<>(this, [this, letter] { Type(shift_ ? Text::Upper(letter) : letter); }));
      letters_.push_back({key.label, letter});
    }
    if (row == 0) {
      // No action for the click: the repeater acts when the key goes down, and a click on top of
      // that would erase a second character on release.
      QueltButton& back = AddIcon(holder, "Backspace", "backspace", "keyboard.backspace", 1.6f, {});
      back.node().Add<QueltKeyRepeat>().action = {this, &QueltVirtualKeyboard::Backspace};
    } else if (row == 1) {
      AddIcon(holder, "Return", "keyboard_return", "keyboard.return", 2.1f, {this, &QueltVirtualKeyboard::Submit})
          .SetVariant(ButtonVariant::Primary);
    }
  }
  Node& last = AddRow(4);
  AddKey(last, "Pages", page_ == Page::Letters ? "123" : "ABC", 1.6f, {this, &QueltVirtualKeyboard::NextPage});
  AddKey(last, "Accents", page_ == Page::Accents ? "ABC" : "é à", 1.6f, {this, &QueltVirtualKeyboard::AccentsPage});
  AddKey(last, "At", "@", 1, Action<>(this, [this] { Type("@"); }));
  AddIcon(last, "Space", "space_bar", "keyboard.space", 5, Action<>(this, [this] { Type(" "); }));
  AddKey(last, "Dash", "-", 1, Action<>(this, [this] { Type("-"); }));
  AddIcon(last, "Hide", "keyboard_hide", "keyboard.hide", 1.6f, {this, &QueltVirtualKeyboard::Hide})
      .SetVariant(ButtonVariant::Ghost);
  // The new keys carry their letters as listed, and shift may still be on from the page before.
  RefreshShift();
}

void QueltVirtualKeyboard::RefreshShift() {
  if (shiftKey_) shiftKey_->SetSelected(shift_);
  for (const LetterKey& key : letters_) {
    if (key.label) key.label->SetText(shift_ ? Text::Upper(key.letter) : key.letter);  // capitals stay capitals
  }
}

// ---- typing

void QueltVirtualKeyboard::Type(const std::string& text) {
  TextField* field = target_.Get();
  if (!field) return;
  field->Insert(text);
  if (!shift_ || page_ != Page::Letters) return;
  shift_ = false;
  RefreshShift();
}

void QueltVirtualKeyboard::Backspace() {
  if (target_) target_->EraseBack();
}

void QueltVirtualKeyboard::Submit() {
  TextField* field = target_.Get();
  if (!field) return;
  // In a field of several lines the key breaks the line, and the keyboard stays open.
  if (field->lines() != TextField::Lines::One) return Type("\n");
  field->Submit();
  SetOpen(false);
}

void QueltVirtualKeyboard::Hide() {
  // The field must stop typing first. If it went on, the next OnFrame would find it and open the
  // keyboard again.
  if (target_) target_->StopTyping();
  target_ = nullptr;
  SetOpen(false);
}

void QueltVirtualKeyboard::ToggleShift() {
  shift_ = !shift_;
  RefreshShift();
}

void QueltVirtualKeyboard::Show(Page page) {
  page_ = page;
  BuildPage();
}

void QueltVirtualKeyboard::NextPage() { Show(page_ == Page::Letters ? Page::Symbols : Page::Letters); }
void QueltVirtualKeyboard::AccentsPage() { Show(page_ == Page::Accents ? Page::Letters : Page::Accents); }

// ---- coming and going

void QueltVirtualKeyboard::OnFrame() {
  Node* selected = EventSystem::Selected();
  auto* field = selected ? selected->Get<TextField>() : nullptr;
  if (field && field->typing() && field->interactable()) {
    // That of the device would cover the view. Who plays a headset in a window has keys before them.
    field->systemKeyboard = DeviceManager::Instance && DeviceManager::Instance->IsSimulatedHeadset;
    target_ = field;
    if (!open_) SetOpen(true);
  }
  // Also covers a field that was destroyed or hidden while the keyboard was open. Past this point
  // an open keyboard has a target, which ShowPreview relies on.
  if (open_ && (!target_ || !target_->node().shown() || !target_->typing())) SetOpen(false);
  if (!open_) return;
  Follow();
  ShowPreview();
}

// Each opening starts afresh: letters, no shift, and straight at its place without a glide from
// where it was last seen.
void QueltVirtualKeyboard::SetOpen(bool open) {
  open_ = open;
  board_->SetActive(open);
  if (!open) return;
  shift_ = false;
  Show(Page::Letters);
  glideEnds_ = 0;
  const Pose place = Place();
  node().SetLocalPose(place.position, place.rotation, One * Scale);
}

bool QueltVirtualKeyboard::PanelAbove() const {
  return screen_ && screen_->IsShowing() && !screen_->IsDocked() && screen_->Panel();
}

// Finds where the keyboard belongs now and notes the head and the panel it was measured from.
// Follow judges by these notes, so each call also restarts its limits.
QueltVirtualKeyboard::Pose QueltVirtualKeyboard::Place() {
  if (!head_) return {node().position(), node().rotation()};
  const Vector3 ahead = HeadingOf(head_->rotation()), eye = head_->position();
  placedFrom_ = eye;
  placedForward_ = ahead;
  placedPanel_ = PanelAbove() ? screen_->Panel()->node().position() : Vector3{};
  // Under a floating panel it hangs 0.62 m below the middle of the panel and 0.35 m nearer to the
  // wearer. Without one it is 0.75 m ahead of the eyes and 0.45 m below them.
  const Vector3 place = PanelAbove() ? placedPanel_ - Up * 0.62f - ahead * 0.35f : eye + ahead * 0.75f - Up * 0.45f;
  return {place, Quaternion::Looking(ahead) * Quaternion::Euler({28, 0, 0})};
}

void QueltVirtualKeyboard::Follow() {
  if (!head_) return;
  const double now = Clock::RealTime();
  // While gliding, the goal is worked out anew each frame, so the keyboard arrives where the
  // wearer is by then. Halfway, with 0.175 s of 0.35 left, way is 0.5.
  if (glideEnds_ > 0) {
    const float way = SmoothStep(0, 1, 1 - static_cast<float>(glideEnds_ - now) / GlideSeconds);
    if (now >= glideEnds_) glideEnds_ = 0;  // there, however long the last frame took
    const Pose to = Place();
    return node().SetLocalPose(Lerp(glideFrom_.position, to.position, way),
                               Slerp(glideFrom_.rotation, to.rotation, way), One * Scale);
  }
  // With an angle of 60 degrees the cosine is 0.5: a smaller product means that the head has
  // turned further than that.
  const bool turned = Dot(HeadingOf(head_->rotation()), placedForward_) < std::cos(FollowAngle * ToRadians);
  // placedPanel_ is zero if no panel was there at the last placing, so one that appears later
  // normally counts as moved. A panel that goes away doesn't move the keyboard by itself.
  const bool panelMoved = PanelAbove() && Distance(screen_->Panel()->node().position(), placedPanel_) > 0.3f;
  // Only the way along the ground counts, so sitting down or standing up doesn't set it off.
  if (!turned && !panelMoved && FlatDistance(head_->position(), placedFrom_) <= FollowMetres) return;
  glideFrom_ = {node().position(), node().rotation()};
  glideEnds_ = now + GlideSeconds;
}

// ---- what was written

void QueltVirtualKeyboard::ShowPreview() {
  constexpr size_t Longest = 44;
  const auto plain = [](std::string_view text) {  // all in one line: of more, only the first would be seen
    std::string safe;
    // A "<" of the user's would otherwise begin a tag and swallow what follows. Going byte by byte
    // is fine, as neither sign occurs inside a longer UTF-8 character.
    for (char one : text) one == '<' ? safe += "<noparse><</noparse>" : safe += one == '\n' ? ' ' : one;
    return safe;
  };
  const double now = Clock::RealTime();
  // Seen for 0.55 of each second. In between the same sign is drawn without colour, so the text
  // beside it doesn't jump.
  const std::string caret = now - std::floor(now) < 0.55 ? "|" : "<color=#00000000>|</color>";
  std::string text = target_->text(), line;
  if (!text.empty()) {
    if (target_->hidden()) {
      // One dot for each character, so the position of the caret still fits.
      const size_t length = Text::Length(text);
      text.clear();
      for (size_t i = 0; i < length; ++i) text += "•";
    }
    const size_t length = Text::Length(text), at = target_->caret();
    // Shows 43 characters around the caret, with up to 11 of them after it. Of 100 with the caret
    // at 50, end is 61 and begin 18. With the caret at 0 they are 0 to 43, with the caret at 100
    // they are 57 to 100. The caret thus lies between begin and end in each case.
    const size_t end = length > Longest ? std::clamp(at + Longest / 4, Longest - 1, length) : length;
    const size_t begin = length > Longest ? end - (Longest - 1) : 0;
    line = (begin ? "…" : "") + plain(Text::Part(text, begin, at - begin)) + caret +
           plain(Text::Part(text, at, end - at)) + (end < length ? "…" : "");
  } else {
    const auto* hint = dynamic_cast<const Label*>(target_->placeholder());
    line = caret + "<color=#8A9AAB>" + plain(hint ? hint->text() : "") + "</color>";
  }
  // Called each frame, but the label is set only when the line differs, such as when the caret
  // blinks.
  if (line == shownPreview_) return;
  shownPreview_ = line;
  preview_->SetText(line);
}

// ---- held keys

void QueltKeyRepeat::OnPointerDown(PointerEvent& event) {
  if (event.button != PointerEvent::Left) return;
  held_ = true;
  nextAt_ = Clock::RealTime() + FirstDelay;
  action();
}

// Counts on from the present frame, so a slow frame brings one repeat and not several at once.
// Held for one second, a key acts at most 9 times: at 0, at 0.45, and then every 0.07 up to 0.94.
void QueltKeyRepeat::OnFrame() {
  if (!held_ || Clock::RealTime() < nextAt_) return;
  nextAt_ = Clock::RealTime() + Interval;
  action();
}
