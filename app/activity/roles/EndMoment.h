#pragma once
#include "app/activity/roles/Podium.h"
#include "app/interface/panels/CreatorModal.h"

namespace Quelt::Creator {

// How a lesson, a quiz or a list of tasks ends: its window is no form then, but a sunlit corner of the house. The
// person here stands in it, large, beside what it came to; everything is written in ink. Where people are ranked, the
// first three stand there on steps.
//
//   EndMoment& end = EndMoment::On(*modal, EndMoment::Title::Speaks);
//   end.Greet(true);
//   EndMoment::CountUp(EndMoment::Figure(*modal->body, "40 / 60", "Points"));
class EndMoment final : public Component {
 public:
  enum class Title : uint8_t { Speaks, Names };  // it is the sentence that fits the result, or names what has ended

  // Again and again, as it is filled anew. Of winners, at least two.
  static EndMoment& On(CreatorModal& modal, Title title, const Podium::Winners& winners = {});
  static void Leave(CreatorModal& modal);  // it shows something else from now on

  void Greet(bool happy);  // once it comes, dressed as in the room

  static Label& Sentence(Node& parent, std::string_view words);
  // The one that people remember, with what it counts.
  static Label& Figure(Node& parent, std::string_view value, std::string_view caption = {});
  static void CountUp(Label& words);  // the first number in them rises to what it is

  void OnCreate() override;
  void OnLateFrame() override;

 private:
  bool IsSeen() const;
  void Enter(CreatorModal& modal);
  void LayFloor();
  void PlaceFigure(const CreatorModal& modal, float beyond, const Podium::Winners& winners);
  void FillPodium();
  void GrowFigure();
  Ref<OwnFigure> figure_;
  Ref<Podium> podium_;
  Podium::Winners winners_;
  Ref<Box> footer_;
  Own<Sprite> plain_;      // the window's usual ground
  float usualHeight_ = 0;  // of the figure
  float floor_ = 0;        // of the height
  bool on_ = false;
};

}  // namespace Quelt::Creator
