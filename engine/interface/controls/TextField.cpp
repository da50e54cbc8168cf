/*
 * Edits one string from strokes, text, pointer and clipboard, and shows it through a label with a
 * caret drawn behind it. OnKeys hands strokes to Insert or Strike; changes of the text by typing
 * go through Replace, which records an undo step, calls Show and raises the event. Show writes the
 * label's text, then KeepInView shifts the label inside its viewport. Caret and anchor are byte
 * offsets into the stored text, while callers outside give and get places in the units of
 * Text::Length. A hidden text is shown as bullets, so ShownAt and ByteOf must translate between
 * stored and shown offsets wherever the layout is asked.
 */
#include "engine/interface/controls/TextField.h"

#include "base/Text.h"
#include "engine/input/Clipboard.h"
#include "engine/input/Input.h"
#include "engine/interface/controls/Searches.h"
#include "engine/interface/controls/TextSteps.h"
#include "engine/interface/controls/TypedKeys.h"
#include "engine/interface/graphics/TypedLines.h"
#include "engine/interface/text/RightToLeft.h"
#include "engine/scene/Clock.h"

namespace {
constexpr char32_t Bullet = U'•';
// The length of Bullet in UTF-8. ShownAt multiplies by it and ByteOf divides by it, so the two
// constants must change together.
constexpr size_t BulletBytes = 3;
// A step holds a whole copy of the text, so this also bounds the memory that a long typing takes.
constexpr size_t MostSteps = 200;
constexpr double Blink = 0.53;  // seconds on, and off

// All of it is selected when the typing begins: "0" is to become "10", not "100".
bool IsNumber(TextField::Content content) {
  return content == TextField::Content::Integer || content == TextField::Content::Decimal;
}
}  // namespace

// ---- parts and settings

void TextField::SetParts(Box* viewport, Label* text, Graphic* placeholder) {
  viewport_ = viewport;
  label_ = text;
  placeholder_ = placeholder;
  // The caret's node lies beside the old label. OnEnable makes a new one beside the new label, at
  // once or when the field is next enabled.
  if (drawnCaret_) DestroyNow(drawnCaret_->node());
  if (!ActiveAndEnabled()) return;
  SetEnabled(false);  // begins anew, and is in the list of controls once
  SetEnabled(true);
}

void TextField::OnEnable() {
  takesSelection = true;
  Control::OnEnable();
  Node* parent = label_ ? label_->node().parent() : nullptr;
  if (parent && !drawnCaret_) {
    Node& node = parent->AddChild("Caret");
    // The parent may arrange its children, and the caret must not take a place of its own there.
    node.Add<LayoutSize>().SetIgnored(true);
    drawnCaret_ = node.Add<TextCaret>([this](TextCaret& caret) {
      caret.pointerTarget = false;
      caret.field = this;
    });
    // Takes the label's index, so that the label follows it among the siblings and the letters are
    // painted over the selection.
    node.SetIndex(label_->node().index());
  }
  Show();
}

void TextField::OnDisable() {
  StopTyping();
  Control::OnDisable();
}

// Text that is already there isn't tested against the new content, since Allowed judges typed
// characters. This also sets whether the text is hidden, so a different wish has to be told to
// SetHidden afterwards.
void TextField::SetContent(Content content) {
  content_ = content;
  SetHidden(content == Content::Password || content == Content::Pin);
}

void TextField::SetHidden(bool hidden) {
  hidden_ = hidden;
  Show();
}

// The stored text is fitted again: with one line, its breaks become spaces. No event tells of
// that.
void TextField::SetLines(Lines lines) {
  lines_ = lines;
  SetQuietly(text_);
}

// Brings line breaks to one form: "a\r\nb\rc" becomes "a\nb\nc", and in a field of one line "a b
// c". The pair has to shrink to one character first, or it would leave two spaces.
std::string TextField::Fitting(std::string_view text) const {
  std::string fitting = Text::Repaired(std::string(text));
  for (size_t at = 0; (at = fitting.find('\r', at)) != std::string::npos;) {
    if (at + 1 < fitting.size() && fitting[at + 1] == '\n') {
      fitting.erase(at, 1);
    } else {
      fitting[at] = '\n';
    }
  }
  if (lines_ == Lines::One) std::replace(fitting.begin(), fitting.end(), '\n', ' ');
  return fitting;
}

void TextField::SetQuietly(std::string_view text) {
  std::string fitting = Fitting(text);
  if (limit > 0) fitting = Text::Cut(fitting, static_cast<size_t>(limit));
  if (fitting != text_) {
    text_ = std::move(fitting);
    // Steps hold whole texts, and going back to one would throw away what the program has just
    // set.
    undo_->clear();
    redo_->clear();
    anchor_ = std::min(*anchor_, text_.size());
    caret_ = std::min(*caret_, text_.size());
    if (*typing_) anchor_ = caret_ = text_.size();
    // Until somebody types here, what the program sets counts as the original, so altered() stays
    // false. Later the text from the beginning of the last typing is kept.
    if (!touched_) before_ = text_;
  }
  Show();
}

void TextField::SetText(std::string_view text) {
  std::string before = text_;
  SetQuietly(text);
  // Compared after fitting and cutting: a text that ends up the same raises nothing.
  if (text_ != before) changed(text_);
}

// ---- typing

void TextField::StartTyping() {
  if (*typing_ || !Usable()) return;
  // Selecting the node leads through OnSelect back into this method. The inner call finds the node
  // selected and begins the typing, so the outer one must stop, or it would begin a second time.
  if (EventSystem* system = EventSystem::Current(); system && system->selected() != &node()) {
    system->Select(&node());
    if (*typing_) return;
  }
  typing_ = touched_ = true;
  Wake();
  cancelled_ = joins_ = false;
  before_ = text_;
  undo_->clear();
  redo_->clear();
  caret_ = text_.size();
  // An anchor at 0 with the caret at the end selects the whole text; with both at the end nothing
  // is selected.
  anchor_ = selectsAll || IsNumber(content_) ? 0 : text_.size();
  Show();
}

void TextField::StopTyping() {
  // Submit, Escape, losing the selection and being disabled may all arrive here for the same
  // typing. The exchange lets the first one through, so `ended` is raised once, and its handlers
  // already see typing() as false.
  if (!std::exchange(*typing_, false)) return;
  composing_->clear();
  anchor_ = *caret_;
  Input::TakeText(false);
  Show();
  ended(text_);
}

void TextField::OnSelect() {
  Control::OnSelect();
  // Raised before the typing begins, so a text that a handler sets here is the one that Escape
  // brings back.
  selected(text_);
  StartTyping();
}

void TextField::OnDeselect() {
  StopTyping();
  Control::OnDeselect();
  deselected(text_);
}

void TextField::Submit() {
  // Handlers of `submitted` run while the field still counts as typing; `ended` follows.
  submitted(text_);
  StopTyping();
}

// Returns the character to insert, perhaps a changed one, or 0 to refuse it. The text given is the
// one without the selection, and `at` is a byte offset in it. In a Decimal field "1,5" becomes
// "1.5", and a second comma is refused because a point is there.
char32_t TextField::Allowed(const std::string& text, size_t at, char32_t typed) const {
  if (typed == U'\n' ? lines_ == Lines::One : typed < U' ' && typed != U'\t') return 0;
  if (typed == 0x7F) return 0;
  bool digit = typed >= U'0' && typed <= U'9';
  bool sign = typed == U'-' && at == 0 && !text.starts_with('-');
  if (content_ == Content::Pin && !digit) return 0;
  if (content_ == Content::Integer && !digit && !sign) return 0;
  if (content_ == Content::Decimal) {
    if (typed == U',') typed = U'.';
    if (!digit && !sign && !(typed == U'.' && text.find('.') == std::string::npos)) return 0;
  }
  // Before a minus nothing may stand: a 3 typed at the beginning of "-5" would make "3-5".
  if ((digit || typed == U'.') && at == 0 && text.starts_with('-') &&
      (content_ == Content::Integer || content_ == Content::Decimal))
    return 0;
  // Comes last, so what it puts in place of the character isn't tested again. It gets the place in
  // units of Text::Length, not in bytes.
  if (check) check(text, Text::Length(std::string_view(text).substr(0, at)), typed);
  return typed;
}

// Replaces the selected text by the typed one, character by character.
void TextField::Insert(std::string_view typed) {
  if (readOnly || typed.empty()) return;
  auto [from, to] = std::minmax(*anchor_, *caret_);
  std::string rest = text_;
  // The selection is taken out of a copy first, so that the rules and the limit judge the text as
  // it will be. With "-5" selected as a whole, a typed minus is accepted because the rest is
  // empty.
  rest.erase(from, to - from);
  size_t at = from, length = Text::Length(rest);
  for (char32_t character : Text::Characters(Fitting(typed))) {
    character = Allowed(rest, at, character);
    if (character == 0) continue;
    std::string bytes;
    Text::Add(bytes, character);
    length += Text::Length(bytes);
    // Keeps what still fits: with a limit of 5, "defg" typed after "abc" leaves "abcde".
    if (limit > 0 && length > static_cast<size_t>(limit)) break;
    rest.insert(at, bytes);
    at += bytes.size();
  }
  // When each character was refused, the selected text stays and no undo step is made.
  if (at > from) Replace(from, to, std::string_view(rest).substr(from, at - from), true);
}

void TextField::Replace(size_t from, size_t to, std::string_view with, bool typed) {
  // A word is undone at once: a step ends with a space, a jump of the caret, or what takes something away.
  bool space = typed && !with.empty() && (with.back() == ' ' || with.back() == '\n');
  // Typing "ab cd" into an empty field makes two steps: the "a" opens one that "b" and the space
  // join, and "c" opens the next. Undo then gives "ab " and after that the empty text.
  if (!typed || !*joins_ || from != to) {
    undo_->push_back({text_, *anchor_, *caret_});
    if (undo_->size() > MostSteps) undo_->erase(undo_->begin());
  }
  // The steps to redo started from a text that this change leaves behind.
  redo_->clear();
  text_.replace(from, to - from, with);
  anchor_ = caret_ = from + with.size();
  joins_ = typed && !space;
  column_ = -1;
  Show();
  changed(text_);
}

void TextField::Erase(size_t from, size_t to) {
  // A selection takes precedence over the range given, so Backspace and Delete remove just the
  // selection, and Copy can pass 0, 0 to cut.
  if (*anchor_ != *caret_) std::tie(from, to) = std::minmax(*anchor_, *caret_);
  if (!readOnly && from < to) Replace(from, to, "", false);
}

void TextField::EraseBack() { Erase(TextSteps::Previous(text_, *caret_), *caret_); }

void TextField::Undo(bool again) {
  // Undo and redo are the same move with the stacks exchanged: the present state goes onto one,
  // and the latest step of the other takes its place.
  std::vector<Step>&from = again ? *redo_ : *undo_, &to = again ? *undo_ : *redo_;
  if (readOnly || from.empty()) return;
  to.push_back({text_, *anchor_, *caret_});
  Step step = std::move(from.back());
  from.pop_back();
  text_ = std::move(step.text);
  anchor_ = step.anchor;
  caret_ = step.caret;
  joins_ = false;
  Show();
  changed(text_);
}

std::string TextField::Selection() const {
  auto [from, to] = std::minmax(*anchor_, *caret_);
  return text_.substr(from, to - from);
}

void TextField::Copy(bool cut) {
  if (hidden_ || *anchor_ == *caret_) return;  // nobody learns a password from here
  std::string reason;
  // Cutting erases only after the clipboard has taken the text, so a refusal loses nothing.
  if (!Clipboard::Write(Selection(), &reason)) {
    Log::Warning("[TextField] The clipboard refused the text: " + reason);
  } else if (cut) {
    Erase(0, 0);
  }
}

// ---- the caret

size_t TextField::Place(size_t byte) const { return Text::Length(std::string_view(text_).substr(0, byte)); }

void TextField::Select(size_t anchor, size_t caret) {
  // Places come in units of Text::Length and are turned into bytes. The bound is what lets
  // SelectAll pass SIZE_MAX.
  anchor_ = std::min(Text::ByteAt(text_, anchor), text_.size());
  caret_ = std::min(Text::ByteAt(text_, caret), text_.size());
  joins_ = false;
  Show();
}

// Takes a byte offset. The wanted column is left alone, since Up and Down come through here and
// need it for the next line.
void TextField::MoveTo(size_t byte, bool extend) {
  caret_ = byte;
  if (!extend) anchor_ = byte;
  joins_ = false;
  Show();
}

size_t TextField::Above(int lines) const {
  const TextLayout& layout = label_->layout();
  if (layout.lines().empty()) return *caret_;
  TextLayout::Caret caret = layout.CaretAt(ShownAt(*caret_));
  int line = caret.line - lines;
  if (line < 0) return 0;
  if (line >= static_cast<int>(layout.lines().size())) return text_.size();
  const TextLayout::Line& target = layout.lines()[static_cast<size_t>(line)];
  return ByteOf(layout.ByteAt({*column_, target.baseline}));
}

void TextField::Strike(const Keyboard::Stroke& stroke) {
  Key key = stroke.key;
  if (key == Key::Left || key == Key::Right) {
    const size_t line = TextSteps::LineStart(text_, *caret_);
    // In a line that begins right to left, the next character lies to the left, so the arrows
    // change roles. Bullets have no such direction.
    const bool back = !hidden_ && RightToLeft::Begins(std::string_view(text_).substr(line));
    if (back) key = key == Key::Left ? Key::Right : Key::Left;
  }
  const bool shift = stroke.shift, control = stroke.control, some = *anchor_ != *caret_;
  auto [from, to] = std::minmax(*anchor_, *caret_);
  // The column lasts through a run of vertical moves, so that the caret passes a short line and
  // comes back to where it stood in the longer ones.
  if (key != Key::Up && key != Key::Down && key != Key::PageUp && key != Key::PageDown) column_ = -1;
  // On Windows, AltGr arrives as Control with Alt, and what it types must not set off a shortcut.
  if (control && !stroke.alt) {
    if (key == Keyboard::Printing("a")) return SelectAll();
    if (key == Keyboard::Printing("c")) return Copy(false);
    if (key == Keyboard::Printing("x")) return Copy(!readOnly);
    if (key == Keyboard::Printing("v")) return Insert(Clipboard::Read());
    if (key == Keyboard::Printing("z")) return Undo(shift);
    if (key == Keyboard::Printing("y")) return Undo(true);
  }
  // Words of a hidden text are nobody's business either.
  auto next = [&] {
    return !control ? TextSteps::Next(text_, *caret_) : hidden_ ? text_.size() : TextSteps::NextWord(text_, *caret_);
  };
  auto previous = [&] {
    return !control ? TextSteps::Previous(text_, *caret_) : hidden_ ? 0 : TextSteps::PreviousWord(text_, *caret_);
  };
  // Estimates the lines in view by taking 1.3 times the letter size for one: 300 units at size 20
  // give 11. At least 1, so that the page keys move even in a low field.
  int page = std::max(1, label_ && viewport_
                             ? static_cast<int>(viewport_->height() / std::max(label_->format().size, 1.0f) / 1.3f)
                             : 1);
  switch (key) {
    // A plain arrow first drops the selection at its edge: with bytes 1 to 4 selected, Left goes
    // to 1 and Right to 4.
    case Key::Left: return MoveTo(some && !shift && !control ? from : previous(), shift);
    case Key::Right: return MoveTo(some && !shift && !control ? to : next(), shift);
    case Key::Up:
    case Key::Down:
    case Key::PageUp:
    case Key::PageDown: {
      if (!label_) return;
      // Kept from going below 0, because a negative column means that none is set.
      if (*column_ < 0) column_ = std::max(label_->layout().CaretAt(ShownAt(*caret_)).x, 0.0f);
      bool up = key == Key::Up || key == Key::PageUp;
      int lines = key == Key::PageUp || key == Key::PageDown ? page : 1;
      return MoveTo(Above(up ? lines : -lines), shift);
    }
    case Key::Home: return MoveTo(control ? 0 : TextSteps::LineStart(text_, *caret_), shift);
    case Key::End: return MoveTo(control ? text_.size() : TextSteps::LineEnd(text_, *caret_), shift);
    case Key::Backspace: return Erase(previous(), *caret_);
    case Key::Delete: return Erase(*caret_, next());
    case Key::Enter:
    case Key::PadEnter:
      if (lines_ == Lines::EnterBreaks || (lines_ == Lines::EnterSubmits && shift)) {
        Keyboard::Take(key);
        return Insert("\n");
      }
      if (!stroke.repeated) Submit();
      return;
    case Key::Escape: {
      const bool searches = node().Get<Searches>(), isChanged = !readOnly && text_ != *before_;
      if (isChanged && !searches) Keyboard::Take(key);  // the next one is for the window around it
      // For a search or a number the old text returns before StopTyping, so that `ended` already
      // carries it. Other fields keep their words, and cancelled() stays false.
      cancelled_ = searches || IsNumber(content_);
      if (isChanged && *cancelled_) {
        SetQuietly(*before_);
        changed(text_);
      }
      return StopTyping();
    }
    default: return;
  }
}

void TextField::OnKeys(bool& taken) {
  if (!*typing_) return;
  taken = true;
  TypedKeys::Take();
  if (*composing_ != Keyboard::Composing()) {
    composing_ = readOnly ? std::string() : Keyboard::Composing();
    Show();
  }
  // Enter or Escape can end the typing in the middle of the list; the strokes after it must not
  // change the text.
  for (size_t i = 0; *typing_ && i < Keyboard::Strokes().size(); ++i) {
    const Keyboard::Stroke stroke = Keyboard::Strokes()[i];
    stroke.text.empty() ? Strike(stroke) : Insert(stroke.text);
  }
}

// ---- the pointer

void TextField::PointAt(const PointerEvent& event, bool extend) {
  if (!label_) return;
  auto point = event.PointOn(label_->box());
  if (!point) return;
  column_ = -1;
  // The layout counts from the label's corner and answers with an offset in the shown text, which
  // ByteOf turns into one in the stored text.
  MoveTo(ByteOf(label_->layout().ByteAt(*point - label_->corner())), extend);
}

// A finger may be about to scroll: it begins the typing when it is lifted.
void TextField::OnPointerDown(PointerEvent& event) {
  // Asked before the base class runs, since that may select the field and so begin the typing.
  const bool begins = !*typing_;
  // Keeps the base class from selecting the field under a finger, which OnPointerClick does later.
  // It is set back right after, for the other ways of selecting.
  takesSelection = event.kind != PointerEvent::Touch;
  Control::OnPointerDown(event);
  takesSelection = true;
  if (event.button != PointerEvent::Left || event.kind == PointerEvent::Touch || !Usable()) return;
  bool extend = *typing_ && Keyboard::Shift();
  StartTyping();
  if (begins && IsNumber(content_)) return SelectAll();
  PointAt(event, extend);
  SelectAround(event);
}

// Two clicks select a word, three a line.
void TextField::SelectAround(const PointerEvent& event) {
  if (event.clicks < 2 || hidden_) return;
  TextSteps::Range word =
      event.clicks == 2 ? TextSteps::WordAt(text_, *caret_)
                        : TextSteps::Range{TextSteps::LineStart(text_, *caret_), TextSteps::LineEnd(text_, *caret_)};
  // Starts from the caret, so PointAt must have placed it under the pointer before.
  anchor_ = word.from;
  MoveTo(word.to, true);
}

void TextField::OnPointerClick(PointerEvent& event) {
  if (event.kind != PointerEvent::Touch || event.dragging || !Usable()) return;
  const bool begins = !*typing_;
  StartTyping();
  if (begins && IsNumber(content_)) return SelectAll();
  PointAt(event, false);
  SelectAround(event);
}

void TextField::OnDragReady(PointerEvent& event) {
  // A hand that trembles in its click must not take back that a number is selected.
  const bool isWhole = IsNumber(content_) && !text_.empty() && Selection() == text_;
  // Without the threshold a drag begins at once. After a double click it stays, or a slight
  // movement would pull the end of the selected word along.
  if (event.kind != PointerEvent::Touch && event.clicks < 2 && !isWhole) event.useThreshold = false;
}

void TextField::OnDrag(PointerEvent& event) {
  if (event.button != PointerEvent::Left || event.kind == PointerEvent::Touch || !*typing_) return;
  if (IsNumber(content_) && Selection() == text_) {  // by the click: what is dragged over counts from there
    // Lends the event the place of the press, so that both ends of the selection go there, and
    // then gives the present one back. The call below extends from there. Should the drag cover
    // the whole number, this runs again and finds the same anchor.
    const Vector2 now = std::exchange(event.position, event.pressPosition);
    PointAt(event, false);
    event.position = now;
  }
  PointAt(event, true);
}

// ---- what is seen

size_t TextField::ShownAt(size_t byte) const {
  if (!hidden_) return byte;
  size_t dots = 0;
  // Counts one bullet for each step of TextSteps::Next: in a hidden "abc", byte 2 is shown at 6.
  for (size_t at = 0; at < byte; at = TextSteps::Next(text_, at)) ++dots;
  return dots * BulletBytes;
}

size_t TextField::ByteOf(size_t shown) const {
  // The shown text may hold composed letters as well and so be longer than the stored one.
  if (!hidden_) return std::min(shown, text_.size());
  size_t at = 0;
  // An offset within a bullet counts as its beginning: 7 gives 2 bullets.
  for (size_t dots = shown / BulletBytes; dots > 0 && at < text_.size(); --dots) at = TextSteps::Next(text_, at);
  return at;
}

void TextField::Show() {
  if (!label_) return;
  std::string shown;
  if (hidden_) {
    for (size_t at = 0; at < text_.size(); at = TextSteps::Next(text_, at)) Text::Add(shown, Bullet);
  } else {
    shown = text_;
  }
  // What an input method composes is put into the label alone. The stored text, the undo steps and
  // the events know nothing of it.
  shown.insert(ShownAt(*caret_), *composing_);
  const bool isCut = lines_ == Lines::One && !*typing_ && !hidden_;  // rather than in the middle of a letter
  if (lines_ != Lines::One) label_->node().Need<TypedLines>();
  label_->SetTags(false).SetWrap(lines_ != Lines::One).SetText(shown);
  label_->SetOverflow(isCut ? Overflow::Ellipsis : Overflow::Show);
  if (placeholder_) placeholder_->SetEnabled(shown.empty());
  // The blinking starts anew, so that the caret stays lit while it moves or text is typed.
  shownSince_ = Clock::RealTime();
  KeepInView();
  if (!drawnCaret_) return;
  drawnCaret_->lit = *typing_;
  drawnCaret_->box().SetShape(label_->box().shape());
  drawnCaret_->Repaint();
}

// Moves the text so far that the caret is in the viewport, and leaves no room that the text could fill.
void TextField::KeepInView() {
  if (!viewport_ || !ActiveAndEnabled()) return;
  const TextLayout& layout = label_->layout();
  Box& box = label_->box();
  TextLayout::Caret caret = layout.CaretAt(ShownAt(*caret_) + composing_->size());
  Vector2 corner = label_->corner(), low{caret.x, caret.bottom}, high{caret.x, caret.top}, from = low, to = high;
  for (const TextLayout::Line& line : layout.lines()) {
    from = {std::min(from.x, line.left), std::min(from.y, line.baseline - line.descent)};
    to = {std::max(to.x, line.left + line.width), std::max(to.y, line.baseline + line.ascent)};
  }
  // The caret is drawn to the right of its place, and at the end of the text it needs that room
  // too.
  high.x += caretWidth;
  to.x += caretWidth;
  Vector3 at = box.node().localPosition();
  Vector2 offset = Vector2{at.x, at.y} + corner, move;
  Rect view = viewport_->rect();
  for (int axis = 0; axis < (lines_ == Lines::One ? 1 : 2); ++axis) {
    float start = axis ? view.y : view.x, end = axis ? view.top() : view.right();
    if (to[axis] - from[axis] <= end - start + 0.01f) {
      // Takes back the shifts summed up so far, which returns the text to where its layout had put
      // it.
      move[axis] = -(*moved_)[axis];  // all of it fits
      continue;
    }
    if (!*typing_) {
      move[axis] = axis ? end - to.y - offset.y : start - from.x - offset.x;  // its beginning
      continue;
    }
    // The caret comes first, then the gaps. In a view from 0 to 100, a caret 2 wide at 120 in a
    // text of 150 moves it by -22. If the text is then cut to 110 with the caret at its end, it
    // would stop at 90, so the last line moves it back by 10.
    if (low[axis] + offset[axis] < start) move[axis] = start - low[axis] - offset[axis];
    if (high[axis] + offset[axis] > end) move[axis] = end - high[axis] - offset[axis];
    if (from[axis] + offset[axis] + move[axis] > start) move[axis] = start - from[axis] - offset[axis];
    if (to[axis] + offset[axis] + move[axis] < end) move[axis] = end - to[axis] - offset[axis];
  }
  *moved_ += move;
  box.SetAnchoredPosition(box.anchoredPosition() + move);
  if (*typing_ && systemKeyboard) {
    Vector3 place = box.node().world().Point({corner.x + caret.x, corner.y + caret.bottom, 0});
    Canvas* canvas = Canvas::Of(node());
    if (const View* seenBy = canvas ? canvas->view() : nullptr) place = seenBy->ToScreen(place);
    Input::TakeText(true, {place.x, place.y, caretWidth, caret.top - caret.bottom});
  }
}

void TextField::OnLateFrame() {
  // Enter and Escape end the typing but leave the field selected; it is let go here, at the end of
  // the frame, so that the keys are free from the next one on.
  if (!*typing_ && EventSystem::Selected() == &node()) EventSystem::Current()->Select(nullptr);
  if (!*typing_ || !drawnCaret_) return Rest();
  // Counts the spans since the last Show, and the even ones are lit: 0.4 seconds give 0 and lit,
  // 0.6 give 1 and dark.
  bool lit = static_cast<int64_t>((Clock::RealTime() - *shownSince_) / Blink) % 2 == 0;
  if (lit == drawnCaret_->lit) return;
  drawnCaret_->lit = lit;
  drawnCaret_->Repaint();
}

// Its box is that of the text, which hears of the new size only after it: its lines would still be those of the old
// one.
void TextCaret::OnResized() {
  Graphic::OnResized();
  if (!field) return;
  if (Label* text = field->label()) text->OnResized();
  field->Show();
}

void TextCaret::Paint(Brush& brush) {
  if (!field || !field->typing() || !field->label()) return;
  const TextLayout& layout = field->label()->layout();
  Vector2 corner = field->label()->corner();
  auto [from, to] = std::minmax(*field->anchor_, *field->caret_);
  std::vector<Rect> areas;
  if (from < to) layout.Cover(field->ShownAt(from), field->ShownAt(to), areas);
  for (const Rect& area : areas)
    brush.Fill({corner.x + area.x, corner.y + area.y, area.width, area.height}, field->selectionColor);
  size_t at = field->ShownAt(*field->caret_), composed = field->composing_->size();
  if (composed > 0) {
    areas.clear();
    layout.Cover(at, at + composed, areas);
    for (const Rect& area : areas) brush.Fill({corner.x + area.x, corner.y + area.y, area.width, 1}, field->caretColor);
  }
  // A read-only field with a selection shows no caret, since nothing can be typed there.
  if (!lit || (from < to && field->readOnly)) return;
  TextLayout::Caret caret = layout.CaretAt(at + composed);
  // An empty field has it before the words that say what belongs there, and not among them.
  const auto* hint = dynamic_cast<const Label*>(field->placeholder());
  if (hint && hint->enabled() && !hint->layout().lines().empty())
    caret.x = hint->corner().x + hint->layout().lines().front().left - field->caretWidth - 1 - corner.x;
  brush.Fill({corner.x + caret.x, corner.y + caret.bottom, field->caretWidth, caret.top - caret.bottom},
             field->caretColor);
}
