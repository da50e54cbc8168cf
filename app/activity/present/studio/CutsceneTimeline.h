#pragma once
#include "app/activity/present/studio/TimelineClip.h"

class ScrollView;

namespace Quelt::Creator {

// The clips of a film, lane by lane along one time: all of it always fits. A press on the ruler shows that moment.
class CutsceneTimeline final : public Component, public SizeHandler {
 public:
  static constexpr float Between = 4, LabelWidth = 196;
  static CutsceneTimeline& Make(Node& parent, CutsceneEditor& editor);
  void Follow(bool renamed = false);  // the film has changed; `renamed`: so may have points, characters, cards
  void ShowTime(float seconds);       // of the playhead
  float SecondsAt(const PointerEvent& event) const;
  void SetMostHeight(float height);  // more lanes than that scroll

  void OnResized() override { Follow(); }

 private:
  struct Row {
    Ref<Node> whole;
    Ref<Box> lane;
    std::vector<Ref<TimelineClip>> clips;
  };
  void BuildRows();
  void AddRow(const FilmLanes::Lane& lane);
  void BuildRuler();
  float LaneHeight() const;
  void SetHeight();
  float Scale() const;  // units a second

  Ref<CutsceneEditor> editor_;
  Ref<Box> ruler_, rows_, playhead_;
  Ref<ScrollView> view_;
  Ref<Label> time_;
  std::vector<FilmLanes::Lane> lanes_;
  std::vector<Row> built_;
  std::string chosen_;  // the clip that was brought into sight
  float ruled_ = 0, wide_ = 0, most_ = 300;
};

}  // namespace Quelt::Creator
