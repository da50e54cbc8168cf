/*
 * Reads and writes the sliders in an item's data, and grades, describes and counts the answers to
 * them. An answer is an object that leads from a slider's id to the index of the chosen stop.
 * Chosen turns such an entry into an index or -1, and its callers here still compare it with the
 * number of stops. Sliders returns a copy, so a change must be written back with SetSliders, which
 * also keeps the number for the next id.
 */
#include "app/activity/questions/sliders/SliderSet.h"

#include "app/activity/questions/QuestionTypes.h"

namespace Quelt::Creator {

namespace {

constexpr std::string_view LastId = "lastSlider";  // the highest number that was ever given

// Takes the larger of the stored number and the highest one in use: with 4 stored and the ids s1
// and s6 it returns 6. Ids that don't start with an s are passed over.
int LastNumber(const Json& data) {
  int last = IntOf(data, LastId);
  for (const SliderSet::Slider& slider : SliderSet::Sliders(data)) {
    if (slider.id.starts_with('s')) last = std::max(last, std::atoi(slider.id.c_str() + 1));
  }
  return last;
}

}  // namespace

SliderSet::SliderSet()
    : QuestionTypeBase({.id = "sliders", .group = "choose", .icon = "tune", .place = 15, .parts = true}) {}

int SliderSet::Slider::RightStop() const {
  auto right = std::ranges::find(steps, true, &Stop::right);
  return right == steps.end() ? -1 : static_cast<int>(right - steps.begin());
}

// Entries that aren't objects or can't be read are left out, so the next SetSliders with this list
// drops them from the data.
SliderSet::SliderList SliderSet::Sliders(const Json& data) {
  SliderList sliders;
  const Json& list = PartOf(data, "sliders");
  if (!list.is_array()) return sliders;
  for (const Json& one : list) {
    if (!one.is_object()) continue;
    if (Reading<Slider> slider = Record::Read<Slider>(one, Record::Blocks)) sliders.push_back(std::move(*slider));
  }
  return sliders;
}

void SliderSet::SetSliders(Json& data, const SliderList& sliders) {
  // Must be read before the list is replaced. If s3 is removed and no number was stored yet, 3 is
  // still kept and the next slider becomes s4, not s3 again.
  const int before = LastNumber(data);
  Json list = Json::array();
  for (const Slider& slider : sliders) list.push_back(Record::ToTree(slider, Record::Blocks));
  data["sliders"] = std::move(list);
  data[std::string(LastId)] = std::max(before, LastNumber(data));
}

// Stores nothing: two calls without a SetSliders in between give the same id. None of the three
// blank stops is right yet, so Validate reports the slider until one is marked.
SliderSet::Slider SliderSet::NewSlider(const Json& data) {
  Slider slider;
  slider.id = "s" + std::to_string(LastNumber(data) + 1);
  slider.steps.resize(3);
  return slider;
}

int SliderSet::Chosen(const Json& answer, std::string_view slider) {
  // Clamped before the cast, because a huge number could otherwise shrink to a valid index:
  // 4294967297 would become 1.
  return static_cast<int>(std::clamp<int64_t>(AsWhole(PartOf(answer, slider)).value_or(-1), -1, 1000));
}

Json SliderSet::CreateDefault(const std::string&) const {
  Json data = Json::object();
  SetSliders(data, {NewSlider(data)});
  data["live"] = true;
  return data;
}

std::vector<std::string_view> SliderSet::Validate(const QuizItem& item) const {
  const SliderList sliders = Sliders(item.data);
  std::vector<std::string_view> problems;
  if (sliders.empty()) problems.push_back("quiz.check.sliders.one");
  if (std::ranges::any_of(sliders, [](const Slider& slider) { return slider.steps.size() < LeastStops; }))
    problems.push_back("quiz.check.sliders.stops");
  if (std::ranges::any_of(sliders, [](const Slider& slider) { return slider.RightStop() < 0; }))
    problems.push_back("quiz.check.sliders.right");
  return problems;
}

QuizGrade SliderSet::Grade(const QuizItem& item, const Json& answer) const {
  const SliderList sliders = Sliders(item.data);
  // Nothing to set counts as right, which also keeps the division below from dividing by zero.
  if (sliders.empty()) return QuizGrade::Of(true);
  const int all = static_cast<int>(sliders.size());
  // An unset slider and an index beyond the stops count as not right. If several stops are marked
  // right, each of them is accepted.
  const int right = static_cast<int>(std::ranges::count_if(sliders, [&](const Slider& slider) {
    const int stop = Chosen(answer, slider.id);
    return stop >= 0 && static_cast<size_t>(stop) < slider.steps.size() &&
           slider.steps[static_cast<size_t>(stop)].right;
  }));
  // With two of three sliders right this gives false, a share of about 0.67 and 1 slider that
  // isn't right.
  return {right == all, static_cast<float>(right) / static_cast<float>(all), all - right};
}

std::string SliderSet::Describe(const QuizItem& item, const Json& answer, const std::string& language) const {
  std::string text;
  for (const Slider& slider : Sliders(item.data)) {
    const int stop = Chosen(answer, slider.id);
    if (!text.empty()) text += " · ";
    text += QuestionTypes::Say(slider.title, language) + " : ";
    text += stop >= 0 && static_cast<size_t>(stop) < slider.steps.size()
                ? QuestionTypes::Say(slider.steps[static_cast<size_t>(stop)].label, language)
                : "-";
  }
  return text;
}

std::vector<QuizBar> SliderSet::Summary(const QuizItem& item, const std::vector<Json>& answers,
                                        const std::string& language) const {
  const SliderList sliders = Sliders(item.data);
  std::vector<QuizBar> bars;
  for (const Slider& slider : sliders) {
    for (const Stop& stop : slider.steps) {
      bars.push_back({QuestionTypes::Say(slider.title, language) + " · " + QuestionTypes::Say(stop.label, language), 0,
                      stop.right});
    }
  }
  for (const Json& answer : answers) {
    size_t first = 0;
    for (const Slider& slider : sliders) {
      const int stop = Chosen(answer, slider.id);
      // The bars of all sliders lie in one row, and first is where this slider's bars begin. After
      // a slider with three stops, stop 1 of the next one is bar 4.
      if (stop >= 0 && static_cast<size_t>(stop) < slider.steps.size()) ++bars[first + static_cast<size_t>(stop)].value;
      // Moves on even if the slider wasn't set, or later sliders would count into the wrong bars.
      first += slider.steps.size();
    }
  }
  return bars;
}

}  // namespace Quelt::Creator
