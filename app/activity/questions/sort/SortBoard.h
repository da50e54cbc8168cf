#pragma once
#include "app/activity/questions/sort/SortGroups.h"

namespace Quelt::Creator {

// The deck and the groups of a question whose cards are sorted. The deck stays in view while its list scrolls.
class SortBoard final : public Component {
 public:
  static SortBoard& Make(Node& parent, QuizPlayContext& context);
  void OnLateFrame() override;

 private:
  void Build(Node& parent);
  void ReadDeck();
  void BuildDeck();
  void BuildGroups();
  void BuildGroup(Node& row, size_t index, float width);
  void AddTone(QueltButton& head, size_t index);
  void AddChip(const QuizWord& card, const QuizWord& group);
  void Place(const std::string& group);
  void TakeBack(std::string id);  // a copy: it leaves the list that named it
  void Store();
  void Refresh();
  const QuizWord* Card(std::string_view id) const;
  const QuizWord* Group(std::string_view id) const;
  std::string Say(const QuizWord& word) const;

  Own<QuizPlayContext> context_;
  QuizWords groups_, cards_;
  SortGroups::Pairs similar_;
  bool pyramid_ = false;
  Json sorted_ = Json::object();    // the group of each card that is placed
  std::vector<std::string> deck_;   // the next card first
  std::vector<std::string> undo_;   // the last placed card last
  ByName<Ref<QueltButton>> heads_;  // by group
  ByName<Ref<Node>> lists_;
  std::vector<Ref<Node>> tones_;
  Ref<Box> deckCard_, deckPlace_;
  Ref<Label> next_, left_;
  Ref<Image> picture_;
  Ref<QueltButton> confirm_, back_;
};

}  // namespace Quelt::Creator
