#pragma once
#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

// Scales with a few named stops each. Learners set all of them to the right ones.
class SliderSet final : public QuestionTypeBase {
 public:
  static constexpr size_t MostSliders = 6, LeastStops = 2, MostStops = 7, TextLength = 600;

  struct Stop {
    LocText label, feedback;
    bool right = false;
    FIELDS(label, feedback, right)
  };
  struct Slider {
    std::string id;  // "s1"
    LocText title, help;
    std::vector<Stop> steps;
    FIELDS(id, title, help, steps)
    int RightStop() const;  // the first; -1: none
  };
  using SliderList = std::vector<Slider>;

  SliderSet();
  static SliderList Sliders(const Json& data);  // a copy
  static void SetSliders(Json& data, const SliderList& sliders);
  static Slider NewSlider(const Json& data);                       // never with an id that was there before
  static int Chosen(const Json& answer, std::string_view slider);  // -1: none
  static void Revealed(Node& parent, const QuizPlayContext& context);

  Json CreateDefault(const std::string& language) const override;
  std::vector<std::string_view> Validate(const QuizItem& item) const override;
  bool CanBeAnswered(const QuizItem& item) const override { return !Sliders(item.data).empty(); }
  void BuildEditor(Node& parent, QuizEditContext& context) const override;
  void BuildPlayer(Node& parent, QuizPlayContext& context) const override;
  QuizGrade Grade(const QuizItem& item, const Json& answer) const override;
  std::string Describe(const QuizItem& item, const Json& answer, const std::string& language) const override;
  std::vector<QuizBar> Summary(const QuizItem& item, const std::vector<Json>& answers,
                               const std::string& language) const override;
};

}  // namespace Quelt::Creator
