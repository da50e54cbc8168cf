#pragma once
#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/animation/Tween.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {
class QueltButton;
}

namespace Quelt::Creator {

// A dialog over everything. It ends with its last Own. Its close button, Escape, a click beside it and the end of the
// room in which it was opened only ask: whoever hears `Closing` hides it or lets it go. While it is shown, the mouse
// points and the player stands still.
class CreatorModal final : public Object {
 public:
  ~CreatorModal() override { Destroy(); }
  Event<> Closing;
  static inline PerRun<Event<>> Hidden;  // one that was shown has gone
  Ref<::Canvas> canvas;
  Ref<Group> group;
  Ref<Box> card, head, body, footer;
  Ref<Label> title, kicker;
  Ref<UI::QueltButton> close;
  Ref<Button> scrim;

  // For windows that open while people play: keys and news wait for them.
  void InPlay();
  void KeepRoomInSight();                     // no veil: what one enters here is read there, and on its cards
  void HangFromTop(float distance);           // it grows downwards, and what it holds keeps its place
  void HangInMiddle(float more = 0);          // the same, once filled in; it is expected to grow by `more`
  static inline PerRun<Event<Node&>> Covers;  // one is shown: its head takes what has to stay at hand, once
  static bool AnyInPlay();

  void Show(bool on);
  bool IsShown() const { return group && group->alpha() > 0.5f; }
  void RaiseClosing();
  void Destroy();
  // For whoever closes a window of theirs. A task of its may still wait for an answer and keep it in memory: it goes
  // from the screen at once all the same, and who remembers it finds nobody.
  template <class Window>
  static void LetGo(const Own<Window>& window, Own<CreatorModal> Window::* modal) {
    if (!window) return;
    window->End();
    (*window).*modal = nullptr;
  }

  void Refill(const Action<>& build);   // body and footer, as `CreatorUI::Refill` does
  void Kicker(std::string_view words);  // a small line above the title; empty hides it
  void About(std::string_view name);    // there, what people called the thing, as they wrote it
  void Hug(float least, float most);    // makes the card as high as its content, once that has been filled in
  void FillWindow();                    // the whole card to the body, which doesn't scroll
  // For a page that needs less than the width the window was made with. On phones it has all there is.
  void NeedsWidth(float width);

 private:
  friend class CreatorUI;
  friend class CreatorModalGuard;
  void Present(bool on);
  void Claim(bool on);
  void LieOnTop();
  int order_ = -1;  // its own, once it was shown; it lies higher while it is open over others
  bool claimed_ = false, inPlay_ = false;
  float below_ = 0;  // the upper edge of the screen, where it hangs from there
};

// Gives up what the dialog holds whenever its canvas goes, on whatever way.
class CreatorModalGuard final : public Component {
 public:
  Ref<CreatorModal> modal;
  void OnEnable() override { Tell(true); }
  void OnDisable() override { Tell(false); }

 private:
  void Tell(bool on) {
    if (modal) modal->Present(on);
  }
};

// Fits the height of a card to what it holds, two frames after it was asked to.
class CreatorModalHug final : public Component {
 public:
  Ref<CreatorModal> modal;
  float least = 0, most = 0;
  int wait = -1;
  void OnLateFrame() override;

 private:
  Ref<Tween> growing_;  // the card may be coming in meanwhile: that goes on
};

}  // namespace Quelt::Creator
