#pragma once
#include <unordered_map>

#include "app/activity/dialogues/studio/DialogueMapCard.h"
#include "app/activity/dialogues/studio/DialogueSteps.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/QueltCurves.h"
#include "app/interface/panels/ZoomBoard.h"

namespace Quelt::Creator {

// The steps of a dialogue as cards, and the links between them. Cards are built as they come into view.
class DialogueMap final : public Object {
 public:
  explicit DialogueMap(DialogueStudio& studio);
  void Show(bool on);
  void Fit();  // what is written stays readable
  void ShowChosen() { board_->ShowChosen(); }
  void Add(const std::string& type, std::optional<Vector2> place = {});
  void Remove();  // the selected step
  void Double();

  // ---- for its cards
  DialogueStudio& studio() const { return *studio_; }
  float zoom() const { return board_->zoom(); }
  ZoomBoard& board() const { return *board_; }
  void Move(const std::string& step, Vector2 place);  // while it is dragged
  void Drop(const std::string& step);
  void Pull(const DialoguePort& port, const PointerEvent& event);
  void Let(const DialoguePort& port, const PointerEvent& event);
  void Abandon();  // what is being dragged or pulled goes back
  void OfferSteps(const std::string& step, const std::string& port, Vector2 pixel, std::optional<Vector2> place = {});
  void Work();  // each frame

 private:
  void BuildStart();
  void BuildDock();
  void Follow();  // the dialogue has changed
  void FollowWords(const std::string& place);
  void BuildCards();
  void DrawLinks();
  Vector2 PlaceOf(const std::string& step) const;
  static Rect WithDots(Rect card);
  const DialogueCardLook& LookOf(const DialogueNode& node);
  Rect AreaOf(const DialogueNode& node);
  ZoomBoard::Cards Cards();
  Rect Bounds();
  std::string StepAt(Vector2 place);
  void Link(const std::string& from, const std::string& port, const std::string& to);

  Ref<DialogueStudio> studio_;
  Ref<ZoomBoard> board_;
  Ref<Box> start_;
  Ref<QueltCurves> curves_;
  std::map<std::string, Ref<DialogueMapCard>, std::less<>> cards_;
  std::unordered_map<std::string, DialogueCardLook> looks_;
  std::unordered_map<std::string, Vector2> places_;
  std::optional<QueltCurves::Curve> pulled_;
  std::string chosen_;
  bool stale_ = true, complete_ = false;
  Rect drawn_;  // what of the surface has its cards and links
};

}  // namespace Quelt::Creator
