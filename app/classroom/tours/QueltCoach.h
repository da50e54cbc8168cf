#pragma once
#include <optional>

#include "app/classroom/tours/CoachCard.h"
#include "app/classroom/tours/CoachLayout.h"
#include "app/interface/kit/QueltTheme.h"
#include "base/Event.h"
#include "engine/animation/Tween.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {
class ProgressBar;
class QueltButton;
}  // namespace Quelt::UI

namespace Quelt::Tutorial {

class QueltCoachDim;

// The card that explains a step of a tour, over whatever the screen shows. It can darken the rest, point at what the
// step is about, and let clicks reach only that.
//
//   QueltCoach::Instance().Show({.lineId = "search", .showSkipStep = true}, {searchField}, true, true);
class QueltCoach final : public Component {
 public:
  static constexpr int SortingOrder = 30600;
  static constexpr float CardWidth = 440, HeroWidth = 540, HolePadding = 10, LeastPadding = 2, KeyHeight = 40,
                         KeyGap = 8, DimOpacity = 0.64f;

  static QueltCoach& Instance();  // made when it is first needed, and kept
  static bool Exists();
  static bool Explains();  // a card is shown

  void Show(const CoachCard& content, const std::vector<Box*>& spotlight = {}, bool dimScreen = false,
            bool blockOutside = false, CoachPlacement where = CoachPlacement::Auto, float dimAmount = -1);
  void Hide();
  bool IsShowing() const;
  Box& Card() const { return *card_; }

  void Retarget(const std::vector<Box*>& spotlight);
  void Allow(const std::vector<Box*>& places);  // clicks reach them too
  void Avoid(const std::vector<Box*>& panels);  // the card doesn't cover them
  void LeaveInSight(Vector3 light);             // in the room: a card at the top steps aside
  void Guard(bool on);
  void Focus(bool on);  // darkens and blocks, or neither

  void Celebrate();
  void Confetti();
  static Color Accent(UI::ColorRole role);

  Event<> SkipRequested, ReplayRequested, StepSkipRequested;
  static constexpr int Order = -450;  // notes who has the keyboard before they hear of Escape

  void OnFrame() override;
  void OnLateFrame() override;

 private:
  static float PlainWidth();  // on phones it fits between the tools and the light at which it points
  // ---- what it consists of
  void Build();
  void BuildSpotlight();
  void BuildCard();
  void BuildHeader();
  void BuildBadge();
  void BuildFooter();

  // ---- what the card says
  void Fill();
  void ShowCounter(bool hasRoom);
  void PutLineInHead(bool inHead);
  void PressPrimary();
  void PressSecondary();
  void FillButtons();
  void FillKeys();
  void FillChoices();
  void ShowHero(bool hero);

  // ---- where things are
  std::optional<Rect> AreaOf(const std::vector<Ref<Box>>& boxes) const;  // all of them together
  std::optional<Rect> LightArea() const;
  std::optional<Rect> OwnBackArea() const;
  std::optional<Rect> Inside(const Rect& pixels) const;
  void UpdateHole(float step);
  CoachLayout LayoutHere() const;
  void PlaceCard(bool now);
  void FitWidth(const CoachLayout& layout, const std::optional<Rect>& hole);
  bool StandsOverRoom() const;
  void AskForPlace(Vector2 fromTop, bool now);
  void LeavePlace();
  Vector2 CardMiddle() const;  // from that of the screen
  void PlaceCaret(CoachLayout::Edge side, const Rect& hole);
  void PlaceArrow();
  void LookAround();  // for what the arrow must not cover
  void ApplyInput();
  void Pulse(bool on);
  bool GivesWay() const;  // to an invitation, which would lie under the dark

  std::optional<CoachCard> current_;
  std::vector<Ref<Box>> targets_, avoid_;
  std::vector<Rect> neighbours_;  // words and buttons on the canvas of the first target
  float padding_ = HolePadding;   // less where others stand close
  double nextLook_ = 0;
  CoachPlacement placement_ = CoachPlacement::Auto;
  bool dimOn_ = false, guard_ = false, hero_ = false, placed_ = false, escapeIsTaken_ = false;
  float dimLevel_ = DimOpacity;
  std::optional<Rect> hole_;  // as shown
  Rect holeGoal_;
  Vector2 cardGoal_;
  std::optional<Vector2> fromTop_;  // where it would stand over the room, from the middle of the upper edge
  std::optional<Vector3> light_;
  float aside_ = 0;

  Ref<Group> group_, cardGroup_;
  Ref<Box> root_, card_, caret_, arrow_, badge_, keys_, choices_, footer_, stack_, spacer_;
  Ref<QueltCoachDim> dim_;
  Ref<UI::ProgressBar> progress_;
  Ref<Image> ripple_, glow_, ring_, badgeGlow_, icon_, badgeIcon_, primaryArrow_;
  Ref<Label> eyebrow_, counter_, line_;
  Ref<UI::QueltButton> close_, skip_, skipStep_, secondary_, primary_, stackPrimary_, stackLink_;
  Ref<Tween> pulse_, rippling_, breathing_;
};

}  // namespace Quelt::Tutorial
