/*
 * Declares the keyboard that writes into the focused text field from within a headset, and the
 * small component that repeats a held key. Create makes the one keyboard or hands the existing one
 * a new screen and head; from then on OnFrame drives it, and the keys call the public actions.
 */
#pragma once
#include "base/Only.h"
#include "engine/interface/canvas/Events.h"

class Label;
class QueltVirtualScreen;
class TextField;

namespace Quelt::UI {
class QueltButton;
}

// A keyboard in the air for who wears a headset. It comes whenever a text field takes the typing, stands below what
// they look at, and shows what they have written.
class QueltVirtualKeyboard final : public Component {
 public:
  // Sizes are in units of the canvas except MetresWide, which fixes how large these appear in the
  // world.
  static constexpr float UnitsWide = 1160, MetresWide = 0.9f, KeySize = 88, Gap = 8;
  static constexpr float FollowAngle = 60, FollowMetres = 0.8f, GlideSeconds = 0.35f;
  enum class Page : int32_t { Letters, Symbols, Accents };
  static inline Only<QueltVirtualKeyboard> Instance;
  static QueltVirtualKeyboard& Create(QueltVirtualScreen& screen, Node& head);

  bool IsOpen() const { return open_; }
  // Null while closed, even if the last field is still remembered.
  TextField* Target() const { return open_ ? target_.Get() : nullptr; }
  Page page() const { return page_; }
  bool shift() const { return shift_; }

  // Actions of the keys.
  void Type(const std::string& text);
  void Backspace();
  void Submit();
  void Hide();
  void ToggleShift();
  void NextPage();
  void AccentsPage();

  void OnFrame() override;

 private:
  struct Pose {
    Vector3 position;
    Quaternion rotation;
  };
  void Build();
  void BuildPage();
  Node& AddRow(int number);
  Quelt::UI::QueltButton& AddKey(Node& row, std::string name, std::string_view words, float keysWide, Action<> press);
  Quelt::UI::QueltButton& AddIcon(Node& row, std::string name, std::string_view icon, std::string_view tooltip,
                                  float keysWide, Action<> press);
  void Show(Page page);
  void RefreshShift();
  void SetOpen(bool open);
  bool PanelAbove() const;
  // Not const: it also records what it was measured from, for Follow.
  Pose Place();
  void Follow();
  void ShowPreview();

  Ref<QueltVirtualScreen> screen_;
  Ref<Node> head_, board_, rows_;
  Ref<TextField> target_;
  Ref<Label> preview_;
  Ref<Quelt::UI::QueltButton> shiftKey_;
  struct LetterKey {
    Ref<Label> label;
    // As listed for its page, so that switching shift off brings it back.
    std::string letter;
  };
  std::vector<LetterKey> letters_;
  std::string shownPreview_;
  Vector3 placedFrom_, placedForward_, placedPanel_;
  Pose glideFrom_;
  // By Clock::RealTime; 0 means it isn't gliding.
  double glideEnds_ = 0;
  Page page_ = Page::Letters;
  bool open_ = false, shift_ = false;
};

// Repeats what a key does while it is held.
class QueltKeyRepeat final : public Component, public DownHandler, public UpHandler, public ExitHandler {
 public:
  static constexpr double FirstDelay = 0.45, Interval = 0.07;  // seconds
  Action<> action;
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent&) override { held_ = false; }
  void OnPointerExit(PointerEvent&) override { held_ = false; }
  // A key hidden while held may never hear of the release.
  void OnDisable() override { held_ = false; }
  void OnFrame() override;

 private:
  bool held_ = false;
  double nextAt_ = 0;
};
