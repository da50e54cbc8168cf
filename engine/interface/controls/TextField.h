#pragma once
#include "engine/input/Keyboard.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Label.h"

class TextCaret;

// A text that the user writes. Selecting it begins the typing. Enter or Escape ends it, and from the next frame on the
// keys are for others. Escape keeps words; only a number or a search is again what it was.
// Places in the text count UTF-16 units.
class TextField : public Control,
                  public ClickHandler,
                  public DragReadyHandler,
                  public DragHandler,
                  public SubmitHandler,
                  public KeysHandler {
 public:
  enum class Content : uint8_t { Standard, Integer, Decimal, Password, Pin };
  enum class Lines : uint8_t {
    One,
    EnterSubmits,  // several; with Shift it breaks the line
    EnterBreaks,
  };

  int limit = 0;  // of its length; 0: none
  bool readOnly = false;
  bool selectsAll = false;  // when the typing begins otherwise than by a click
  bool systemKeyboard = true;
  float caretWidth = 2;
  Color caretColor{1, 1, 1, 1}, selectionColor{0.35f, 0.6f, 1, 0.4f};
  // Sees each character that is typed, with the text and the place: may change it, or refuse it with 0.
  Action<const std::string&, size_t, char32_t&> check;

  Event<const std::string&> changed, submitted, ended, selected, deselected;

  // The text is shown by `text`, and moves within the viewport; the placeholder shows while there is none.
  void SetParts(Box* viewport, Label* text, Graphic* placeholder = nullptr);
  Box* viewport() const { return viewport_.Get(); }
  Label* label() const { return label_.Get(); }
  Graphic* placeholder() const { return placeholder_.Get(); }

  const std::string& text() const { return text_; }
  void SetText(std::string_view text);
  void SetQuietly(std::string_view text);  // without raising the event
  Content content() const { return content_; }
  void SetContent(Content content);  // password and PIN hide the letters
  bool hidden() const { return hidden_; }
  void SetHidden(bool hidden);
  Lines lines() const { return lines_; }
  void SetLines(Lines lines);

  bool typing() const { return *typing_; }
  bool cancelled() const { return *cancelled_; }      // Escape has taken the last typing back
  bool altered() const { return text_ != *before_; }  // since the last typing began; nobody typed yet: no
  void StartTyping();                                 // selects it as well
  void StopTyping();

  // The actions of the keys, for keyboards that the program draws itself.
  void Insert(std::string_view typed);
  void EraseBack();
  void Submit();
  size_t caret() const { return Place(*caret_); }
  size_t anchor() const { return Place(*anchor_); }  // the other end of what is selected
  void Select(size_t anchor, size_t caret);
  void SetCaret(size_t place) { Select(place, place); }
  void SelectAll() { Select(0, SIZE_MAX); }
  std::string Selection() const;

  void OnEnable() override;
  void OnDisable() override;
  void OnLateFrame() override;
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerClick(PointerEvent& event) override;
  void OnDragReady(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnSelect() override;
  void OnDeselect() override;
  void OnSubmit() override { StartTyping(); }
  void OnKeys(bool& taken) override;

 private:
  friend class TextCaret;
  struct Step {
    std::string text;
    size_t anchor, caret;
  };
  size_t Place(size_t byte) const;
  std::string Fitting(std::string_view text) const;  // as this field can hold it
  char32_t Allowed(const std::string& text, size_t at, char32_t typed) const;
  void Replace(size_t from, size_t to, std::string_view with, bool typed);
  void Erase(size_t from, size_t to);
  void Strike(const Keyboard::Stroke& stroke);
  void MoveTo(size_t byte, bool extend);
  size_t Above(int lines) const;  // the place so many lines further up
  void Copy(bool cut);
  void Undo(bool again);
  void SelectAround(const PointerEvent& event);
  void PointAt(const PointerEvent& event, bool extend);
  void Show();  // the text as it is seen, and its caret
  void KeepInView();
  size_t ShownAt(size_t byte) const;  // in the label's text
  size_t ByteOf(size_t shown) const;

  std::string text_;
  Content content_ = Content::Standard;
  Lines lines_ = Lines::One;
  bool hidden_ = false, touched_ = false;  // touched: somebody has typed here
  Ref<Box> viewport_;
  Ref<Label> label_;
  Ref<Graphic> placeholder_;
  Ref<TextCaret> drawnCaret_;

  Live<bool> typing_, cancelled_;
  Live<size_t> anchor_, caret_;
  Live<std::string> before_, composing_;  // before: what Escape brings back
  Live<std::vector<Step>> undo_, redo_;
  Live<bool> joins_;         // the next character belongs to the same step
  Live<double> shownSince_;  // the caret, before it blinks
  Live<Vector2> moved_;      // the text, to keep the caret in view
  Live<float> column_{-1};   // where the caret wants to stand in lines above and below
};

// Draws the caret, what is selected, and the line under what an input method composes. Lies behind the text.
class TextCaret final : public Graphic {
 public:
  Ref<TextField> field;
  bool lit = false;
  void OnResized() override;

 protected:
  void Paint(Brush& brush) override;
};
