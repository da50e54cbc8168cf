#pragma once
#include "app/interface/kit/QueltTheme.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

enum class ScreenPlace : uint8_t;

// What a feature shows to people who play: a plate at one of the screen's places, made by `ScreenPlaces::Add`. Fill
// `body`, and say with `SetShort` what is left of it where there is little room. To hide it, switch its node off; when
// it is over, destroy the node.
class ScreenCard final : public Component, public ClickHandler {
 public:
  Node& body() const { return *body_; }  // has a column, or a row among the scores
  // An icon, a figure and a few words: "flag", "2 / 5", "Bring Mars to Ada". Call it whenever they change.
  ScreenCard& SetShort(std::string_view icon, std::string_view figure, std::string_view words = {});
  Node* Line() const { return summary_.Get(); }  // the short form. A button named "Open" may stand at its end
  ScreenCard& FillWidth();                       // as wide as its place, not as its contents

  bool IsSeen() const;  // neither hidden nor giving way: what it counts or says may go on
  bool IsShort() const { return folded_ ? !insists_ : short_ && !opened_; }
  bool IsFolded() const { return folded_; }  // as it would lie on words in the room that one reads now
  void Open(bool open);                      // all of a short one
  bool isRead = false;                       // of a task, a line is enough then; a press opens it

  void OnEnable() override;
  void OnPointerClick(PointerEvent&) override;  // opens a short one, and closes it again

 private:
  friend class ScreenPlaces;
  void Build();
  void Want(bool wanted);
  void GiveWay(bool away);
  bool HasLeft() const;  // it flies to where it belongs
  void Shorten(bool shorter);
  void Fold(bool folded);
  void SetOpen(bool open, bool insists);
  void ShowForm();
  void ChangeForm();
  float Fixed() const;
  float LeastWidth() const;
  void FitWords(float room);  // half a word tells nothing: without room for them, the figure stands alone

  ScreenPlace place_{};
  int rank_ = 0;
  Ref<Node> body_, summary_;
  uint32_t shownAt_ = 0;
  float room_ = 400;    // until its place says how much there is
  bool wanted_ = true;  // it may show if there is room
  bool away_ = false, short_ = false, opened_ = false, figureAlone_ = false;
  bool folded_ = false, insists_ = false;  // somebody wants to see it all the same
};

}  // namespace Quelt::UI
