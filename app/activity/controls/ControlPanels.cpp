/*
 * Shows the one window in which people type a code, turn a dial or pick a state. Keypad, Dial and
 * Pick each call Open, which finishes with the control before and empties the window, then fill it
 * and show it. OnFrame does what needs time or keys: closing, sending a turned value now and then,
 * and reading the keyboard. Answers and changes from elsewhere come in through Answer and Follow,
 * which heed just the control on show.
 */
#include "app/activity/controls/ControlPanels.h"

#include "app/activity/controls/QueltControl.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/sound/QueltUISound.h"
#include "app/room/MicInWindow.h"
#include "base/Only.h"
#include "base/Text.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {
Only<ControlPanels> panels;
// BuildPad's keys carry the first and the last of these as their names; "back" comes from the
// keyboard.
constexpr std::string_view Clear = "clear", BackKey = "back", Ok = "ok";

// Reads the key itself, not the character it types: without a text field, nothing is typed.
int DigitOf(Key key) {
  for (const Key one : {Key::Digit1, Key::Pad1}) {
    const int place = static_cast<int>(key) - static_cast<int>(one);
    // Relies on the ten keys of each row following one another from 1 to 9 and then 0. The key 1
    // has place 0 and gives 1; the key 0 has place 9 and gives 10 % 10 = 0.
    if (place >= 0 && place < 10) return (place + 1) % 10;
  }
  return -1;
}

}  // namespace

// Made at the first use and kept from then on, so its listeners are added once.
ControlPanels& ControlPanels::Ensure() {
  if (!panels) panels = Scenes::Kept().Add("QueltControlPanels").Add<ControlPanels>();
  return *panels;
}

// Asks without making the window, unlike Ensure.
bool ControlPanels::Showing() { return panels && panels->modal_ && panels->modal_->IsShown(); }

void ControlPanels::OnCreate() {
  QueltControl::CodeEntered->Listen(this, &ControlPanels::Answer);
  QueltControl::StateChanged->Listen(
      Action<QueltControl&, const std::string&>(this, [this](QueltControl& one, const std::string&) { Follow(one); }));
}

CreatorModal& ControlPanels::Open(QueltControl& control, float width) {
  if (!modal_) {
    modal_ = CreatorUI::MakeModal("QueltControlPanel", "", width, 0, true, CreatorUI::ModalOrder + 1);
    PlayPaper::Under(*modal_);
    modal_->InPlay();
    modal_->KeepRoomInSight();
    MicInWindow::Show(modal_->canvas->node(), false);  // it is in the bar
    modal_->Closing.Listen(this, &ControlPanels::Close);
  }
  // Before control_ changes: a value still unsent belongs to the control before, and would
  // otherwise go to the new one.
  Close();
  control_ = control;
  letters_ = nullptr;
  typed_.clear();  // a code that was half typed elsewhere stays unknown here
  Factory::Size(modal_->card->node(), width);
  modal_->card->SetSize({width, modal_->card->height()});
  CreatorUI::Clear(*modal_->body);
  CreatorUI::Clear(*modal_->footer);
  // The number pad and Pick hide the footer, and the window is used again for the next control.
  modal_->footer->node().SetActive(true);
  modal_->title->SetText(control.Label());
  return *modal_;
}

void ControlPanels::Close() {
  // The last turn may still be waiting for its time in OnFrame; without this the others would miss
  // where the dial came to rest.
  if (unsent_ && control_) Send();
  unsent_ = false;
  // Press ignores keys while closesAt_ is set, so the next keypad needs it back at 0.
  closesAt_ = asksUntil_ = 0;
  control_ = nullptr;
  modal_->Show(false);
}

void ControlPanels::OnFrame() {
  if (!Showing()) return;
  const double now = Clock::RealTime();
  // The control may vanish while its window is open; otherwise this is the end of the time that a
  // right code stays on show.
  if (!control_ || (closesAt_ && now >= closesAt_)) return Close();
  // Set while Enter is still being handled, which ends the typing, so the field is taken up again
  // in a later frame.
  if (std::exchange(typesAgain_, false) && letters_) letters_->StartTyping();
  // The first turn after a pause goes out in the next frame; further ones are gathered, and the
  // latest value goes when SendEvery has passed.
  if (unsent_ && now >= nextSend_) {
    unsent_ = false;
    nextSend_ = now + SendEvery;
    Send();
  }
  if (dial_ || slider_) {
    const float step = control_->block().dial.Step();
    if (Keyboard::WentDown(Key::Left) || Keyboard::WentDown(Key::Down)) Turn(value_ - step, true);
    if (Keyboard::WentDown(Key::Right) || Keyboard::WentDown(Key::Up)) Turn(value_ + step, true);
  } else if (display_ && !control_->block().keypad.letters) {
    for (const Keyboard::Stroke& stroke : Keyboard::Strokes()) {
      // A digit or Enter held down counts once, while Backspace may repeat.
      if (const int digit = DigitOf(stroke.key); digit >= 0 && !stroke.repeated) Press(std::to_string(digit));
      if (stroke.key == Key::Backspace) Press(std::string(BackKey));
      if ((stroke.key == Key::Enter || stroke.key == Key::PadEnter) && !stroke.repeated) Press(std::string(Ok));
    }
  }
}

// Needs a control; both callers check for one first.
void ControlPanels::Send() {
  control_->SetValue(value_);
  control_->Chosen();
}

// ---- a code

void ControlPanels::Keypad(QueltControl& control) {
  ControlPanels& self = Ensure();
  CreatorModal& modal = self.Open(control, DeviceManager::IsMobile() ? 560 : 440);
  Image& plate = Factory::Panel(*modal.body, "Display", ColorRole::SurfaceSunken, 12);
  Factory::Size(plate, -1, 74, 1);
  self.display_ = CreatorUI::Words(plate, "", TextRole::Title);
  self.display_->SetWrap(false).SetTags(false).SetAlign(AlignX::Center, AlignY::Middle);
  Factory::Stretch(self.display_->box());
  self.message_ = CreatorUI::Words(*modal.body, "", TextRole::BodySmall, ColorRole::TextSecondary);
  self.message_->SetAlign(AlignX::Center, AlignY::Middle);
  self.Say(QueltLoc::Get("objects.keypad.enter"), ColorRole::TextSecondary);
  if (control.block().keypad.letters)
    self.BuildLetters(modal);
  else
    self.BuildPad(*modal.body);
  // Fills the display before the first key, with a gap for each place or, with letters, with
  // nothing.
  self.ShowCode();
  modal.Show(true);
  if (self.letters_) self.letters_->StartTyping();
}

void ControlPanels::BuildPad(Node& body) {
  constexpr float DigitSize = 28, WordSize = 20;
  const bool fingers = DeviceManager::IsMobile();  // on phones, higher keys would shrink the window and all its letters
  const float wide = fingers ? 150 : 116, high = fingers ? 78 : 72;
  Box& keys = CreatorUI::Grid(body, "Keys", {wide, high}, 10);
  keys.node().Get<GridLayout>()->SetColumns(3).SetAlign(Align::UpperCenter);
  for (const char* key : {"1", "2", "3", "4", "5", "6", "7", "8", "9", "clear", "0", "ok"}) {
    // The names of digits are one character long, so the second is the closing zero. The others
    // are words, and complete the key of their text.
    const bool digit = key[1] == 0;
    QueltButton& button = CreatorUI::Button(keys, digit ? "" : std::string("objects.keypad.") + key,
                                            key == Ok ? ButtonVariant::Primary : ButtonVariant::Secondary, "",
                                            {this, [this, key] { Press(key); }}, ControlSize::Large);
    button.node().name = std::string("Key_") + key;
    Factory::FillWidth(button.node());
    if (auto* style = button.label->node().Get<UI::QueltThemedText>()) style->keepAuthoredSize = true;
    button.label->SetSize(digit ? DigitSize : WordSize);
    if (digit) button.label->SetText(key);
  }
  // The pad has its own key to confirm, so the footer has nothing to hold; Open brings it back.
  modal_->footer->node().SetActive(false);
}

void ControlPanels::BuildLetters(CreatorModal& modal) {
  TextField& field = CreatorUI::Field(*modal.body, "objects.keypad.letters", "", {}, -1, false, 38);
  letters_ = field;
  field.limit = 16;
  field.changed.Listen(Action<const std::string&>(this, [this](const std::string& text) {
    // Replaces the whole code at each change instead of adding to it as Press does. So the
    // keypad's number of places doesn't bound it here, but the field's own limit.
    typed_ = Text::Upper(text);
    ShowCode();
  }));
  // Enter takes the same way as the button, so an empty code or a second press is handled alike.
  field.submitted.Listen(Action<const std::string&>(this, [this](const std::string&) { Press(std::string(Ok)); }));
  CreatorUI::Spring(*modal.footer);
  CreatorUI::Button(*modal.footer, "objects.keypad.ok", ButtonVariant::Primary, "check",
                    {this, [this] { Press(std::string(Ok)); }});
}

void ControlPanels::Press(const std::string& key) {
  // After a right code the window just waits to close, and further keys would spoil what it shows.
  if (!control_ || closesAt_) return;
  UI::QueltUISound::Play(UI::QueltUICue::Click);
  const auto places = static_cast<size_t>(control_->block().keypad.Places());
  if (key == Clear) {
    typed_.clear();
    Say(QueltLoc::Get("objects.keypad.enter"), ColorRole::TextSecondary);
  } else if (key == BackKey) {
    if (!typed_.empty()) typed_.pop_back();
  } else if (key == Ok) {
    // Nothing but spaces isn't sent and costs no try; the field gets the typing back, which Enter
    // had ended.
    if (Text::Trim(typed_).empty()) {
      typesAgain_ = true;
      return;
    }
    // Pressed twice, it is still one try: after a few wrong ones, people have to wait.
    if (Clock::RealTime() < asksUntil_) return;
    // Answer sets this back to 0. If no answer comes, the next try is possible once the patience
    // has run out.
    asksUntil_ = Clock::RealTime() + AnswerPatience;
    Say(QueltLoc::Get("objects.keypad.checking"), ColorRole::TextSecondary);
    // What was typed stays on show until the answer comes, hence no ShowCode.
    return control_->EnterCode(typed_);
  } else if (typed_.size() < places) {
    typed_ += key;
  }
  ShowCode();
}

void ControlPanels::ShowCode() {
  if (!display_ || !control_) return;
  const KeypadRules& rules = control_->block().keypad;
  if (rules.letters) return void(display_->SetText(typed_));
  std::string shown;
  // With four places and "12" typed, this shows "1 2 _ _".
  for (size_t i = 0; i < static_cast<size_t>(rules.Places()); ++i) {
    if (i) shown += ' ';
    shown += i < typed_.size() ? typed_[i] : '_';
  }
  display_->SetText(shown);
}

void ControlPanels::Say(const std::string& words, ColorRole colour) {
  message_->SetText(words);
  CreatorUI::Tone(*message_, colour);
}

void ControlPanels::Answer(QueltControl& control, bool right, float wait) {
  // Every keypad's answers arrive here, also those for a window that was closed or has moved on to
  // another control. A window for a dial or a state has no message to write in.
  if (!Showing() || control_ != &control || !message_) return;
  asksUntil_ = 0;
  if (right) {
    Say(QueltLoc::Get("objects.keypad.right"), ColorRole::Success);
    closesAt_ = Clock::RealTime() + StaysOpen;
    return;
  }
  // A wrong code is cleared from typed_ and from the field alike, or the next try would begin with
  // the old letters.
  typed_.clear();
  ShowCode();
  if (letters_) letters_->SetQuietly("");
  typesAgain_ = true;  // Enter ends the typing after this
  // Rounded up, so that a short rest doesn't read as 0: 9.2 seconds are shown as 10.
  Say(wait > 0 ? QueltLoc::Get("objects.keypad.wait", {static_cast<int>(std::ceil(wait))})
               : QueltLoc::Get("objects.keypad.wrong"),
      ColorRole::Danger);
}

// ---- a dial

void ControlPanels::Dial(QueltControl& control) {
  ControlPanels& self = Ensure();
  CreatorModal& modal = self.Open(control, DeviceManager::IsMobile() ? 520 : 460);
  // Before BuildDial, which places the handle by this value.
  self.value_ = control.Value();
  self.BuildDial(modal);
  CreatorUI::Spring(*modal.footer);
  CreatorUI::Button(*modal.footer, "common.done", ButtonVariant::Primary, "check", {&self, &ControlPanels::Close});
  self.ShowDial();
  modal.Show(true);
}

void ControlPanels::BuildDial(CreatorModal& modal) {
  const DialRules rules = control_->block().dial;  // turned while it goes, the dial still has them
  // Both styles report how far along they are, not a value. Turn then snaps what this gives onto
  // the dial's grid.
  const auto at = [rules](float share) { return rules.At(share); };
  const std::string from = control_->ValueWords(rules.from), to = control_->ValueWords(rules.to);
  if (rules.style == DialRules::Round) {
    Box& holder = Factory::Rect(*modal.body, "Round");
    Factory::Size(holder, -1, 262, 1);
    dial_ = RoundDial::Build(holder, rules.ShareOf(value_), from, to);
    dial_->changed.Listen(Action<float>(this, [this, at](float share) { Turn(at(share), true); }));
  } else {
    words_ = CreatorUI::Words(*modal.body, "", TextRole::Display);
    words_->SetWrap(false).SetAlign(AlignX::Center, AlignY::Middle);
    slider_ = Factory::Slider(*modal.body, "Slider", rules.ShareOf(value_));
    Factory::Size(*slider_, -1, 40, 1);
    // Without redrawing, as the slider is where the hand has just put it; moving it to the snapped
    // value would pull it away from under the finger.
    slider_->changed.Listen(Action<float>(this, [this, at](float share) { Turn(at(share), false); }));
    Box& ends = CreatorUI::Row(*modal.body, "Ends", 8, 22);
    CreatorUI::Words(ends, from, TextRole::Caption, ColorRole::TextMuted);
    CreatorUI::Spring(ends);
    CreatorUI::Words(ends, to, TextRole::Caption, ColorRole::TextMuted);
  }
  Box& steps = CreatorUI::Row(*modal.body, "Steps", 10, 44);
  const auto step = [&](const char* name, const char* icon, const char* tip, float way) {
    CreatorUI::IconButton(steps, name, icon, tip,
                          {this, [this, way = way * rules.Step()] { Turn(value_ + way, true); }}, ControlSize::Medium,
                          ButtonVariant::Secondary);
  };
  step("Less", "remove", "objects.dial.less.tip", -1);
  ::Label& hint = CreatorUI::Label(steps, DeviceManager::IsDesktop() ? "objects.dial.hint" : "objects.dial.hint.touch",
                                   TextRole::Caption, ColorRole::TextSecondary);
  hint.SetAlign(AlignX::Center, AlignY::Middle);
  Factory::FillWidth(hint);
  step("More", "add", "objects.dial.more.tip", 1);
}

// Here at once, for the others ten times a second.
void ControlPanels::Turn(float value, bool redraw) {
  if (!control_) return;
  const float now = control_->block().dial.Snap(value);
  // Rounding in floats isn't a turn, and would be sent to the others. The tolerance grows with the
  // value: 0.00001 up to 1, and 0.02 at 2000. A press that leaves the snapped value where it was
  // ends here too.
  if (std::abs(now - value_) < 1e-5f * std::max(std::abs(now), 1.0f)) return;
  value_ = now;
  // Just marked here; OnFrame or Close sends it.
  unsent_ = true;
  if (redraw && slider_) slider_->SetQuietly(control_->block().dial.ShareOf(now));
  ShowDial();
}

void ControlPanels::ShowDial() {
  const std::string words = control_->ValueWords(value_);
  // The slider has its words in a label of their own, the round dial shows them itself.
  if (words_) words_->SetText(words);
  if (!dial_) return;
  dial_->SetWords(words);
  dial_->SetQuietly(control_->block().dial.ShareOf(value_));
}

void ControlPanels::Follow(QueltControl& control) {
  // While a turn of one's own is unsent, what comes in is older than what the hand has chosen, and
  // would set the dial back.
  if (!Showing() || control_ != &control || unsent_) return;
  // With neither a dial nor a slider, the window shows states to pick from or a keypad.
  if (!dial_ && !slider_) return MarkState();
  value_ = control.Value();
  // A slider in somebody's hand stays where it is, though the value and its words follow.
  if (slider_ && !slider_->held()) slider_->SetQuietly(control.block().dial.ShareOf(value_));
  ShowDial();
}

// ---- a state

// Somebody else may have chosen another one.
void ControlPanels::MarkState() {
  // The same name that Pick gives its buttons; if the two differ, no button is marked.
  const std::string now = "State_" + control_->State();
  for (QueltButton* button : modal_->body->node().AllBelow<QueltButton>()) {
    if (!button->node().name.starts_with("State_")) continue;  // a key of a keypad
    const bool chosen = button->node().name == now;
    button->SetSelected(chosen);
    // Pick gives a picture to the chosen button alone. Another gets its own when first chosen, and
    // from then on it is merely shown or hidden.
    if (button->iconImage)
      button->iconImage->node().SetActive(chosen);
    else if (chosen)
      button->ShowPicture("check");
  }
}

void ControlPanels::Pick(QueltControl& control) {
  ControlPanels& self = Ensure();
  CreatorModal& modal = self.Open(control, 420);
  const std::string now = control.State();
  for (const ControlState& state : control.block().states) {
    const bool chosen = state.name == now;
    QueltButton& button = CreatorUI::Button(*modal.body, "", ButtonVariant::Secondary, chosen ? "check" : "",
                                            {&self, [&self, name = state.name] {
                                               // The control may be gone by the time somebody
                                               // presses; then the window just closes.
                                               if (self.control_) {
                                                 self.control_->SetState(name);
                                                 self.control_->Chosen();
                                               }
                                               self.Close();
                                             }});
    button.SetSelected(chosen);
    button.node().name = "State_" + state.name;
    button.label->SetText(state.name);
    Factory::FillWidth(button);
  }
  // Picking a state closes the window, so there is nothing to confirm.
  modal.footer->node().SetActive(false);
  modal.Show(true);
}

}  // namespace Quelt::Creator
