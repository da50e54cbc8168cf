/*
 * Keeps a number in the lab object's state or, when linked, in a variable of the scripts. Add, Set
 * and Change only ask for a deed; Count then works out the new value, limits it and stores it.
 * Listeners hear of it by another way: Watch compares each counter's value with the last one seen
 * at every slow tick, so changes made elsewhere are noticed as well.
 */
#include "app/lab/devices/LabCounter.h"

#include "app/lab/core/LabDeeds.h"
#include "app/lab/core/LabRunner.h"
#include "app/space/nodes/ElementText.h"
#include "base/Numbers.h"

namespace Quelt::Interactables {

namespace {

constexpr const char *Number = "n", *CountDeed = "counter.count";

// The number of steps is part of the type, so each button gets a plain function without arguments
// of its own.
template <int32_t Steps>
void CountSteps(LabObject& lab) {
  if (auto* counter = lab.node().Get<LabCounter>()) counter->Add(Steps);
}

}  // namespace

void LabCounter::Start() {
  LabDeeds::Add(CountDeed, &Count, {.blocks = {"lab_counter_set", "lab_counter_add"}});
  LabKinds::Run("counter", "plus", &CountSteps<1>);
  LabKinds::Run("counter", "minus", &CountSteps<-1>);
  LabRunner::SlowTicks->Listen(Action<>(&Watch));
}

// ---- its number

int32_t LabCounter::Min() const { return Numbers::RoundToInt(std::min(lab_->Number("min"), lab_->Number("max", 99))); }
// Min and Max both sort the two limits, so limits of 10 and 0 still mean 0 to 10. The clamp in
// Count needs the lower one first.
int32_t LabCounter::Max() const { return Numbers::RoundToInt(std::max(lab_->Number("min"), lab_->Number("max", 99))); }
// A step of zero or less would make the buttons do nothing or count backwards.
int32_t LabCounter::Step() const { return std::max(Numbers::RoundToInt(lab_->Number("step", 1)), 1); }

int32_t LabCounter::Value() const {
  if (Linked()) return variable_->GetValue();
  if (!lab_) return 0;
  const Json& counted = lab_->State(Number);
  // Until a count has been stored, the state holds no number and the start value applies.
  return counted.is_number() ? Numbers::ToInt(counted.get<double>()) : Numbers::RoundToInt(lab_->Number("start"));
}

void LabCounter::Add(int32_t steps) {
  if (lab_) LabDeeds::Ask(*lab_, CountDeed, {{"steps", steps}});
}
void LabCounter::Set(int32_t value) {
  if (lab_) LabDeeds::AskByScript(*lab_, CountDeed, {{"to", value}});
}
void LabCounter::Change(int32_t by) {
  if (lab_) LabDeeds::AskByScript(*lab_, CountDeed, {{"by", by}});
}

Json LabCounter::Count(LabDeed& deed) {
  const auto* counter = deed.lab().node().Get<LabCounter>();
  if (!counter) return nullptr;
  const auto told = [&](const char* key) {
    // A key that is missing or isn't a number counts as not told.
    const auto found = deed.with.find(key);
    return found != deed.with.end() && found->is_number() ? std::optional(found->get<double>()) : std::nullopt;
  };
  const int32_t before = counter->Value();
  // "to" wins over the others; "by" is taken as it is, and "steps" are multiplied by the step.
  // From 98 with step 5, one step gives 103, which a maximum of 99 cuts to 99. The sum is made in
  // double, so it can't overflow before it is limited.
  const double by = told("by").value_or(0) + told("steps").value_or(0) * counter->Step();
  const int32_t now = std::clamp(Numbers::ToInt(told("to").value_or(before + by)), counter->Min(), counter->Max());
  // A linked variable gets the difference after limiting, here 1, and not the new value. It lies
  // outside the deed, so a preview leaves it untouched and just returns the result.
  if (!counter->Linked())
    deed.lab().SetState(Number, now);
  else if (!deed.preview)
    counter->variable_->AddValue(now - before);  // scripts elsewhere may count at the same time
  return now;
}

// ---- what it shows

std::string LabCounter::Words(int32_t value, bool score) {
  // The lowest 32-bit number has no positive counterpart in 32 bits, hence the wider type.
  std::string digits = std::to_string(std::abs(int64_t{value}));
  // The minus takes one of the three places: 7 becomes "007" and -7 becomes "-07".
  const size_t places = !score ? 1 : value < 0 ? 2 : 3;
  if (digits.size() < places) digits.insert(0, places - digits.size(), '0');
  return value < 0 ? "-" + digits : digits;
}

void LabCounter::Show() {
  if (!lab_ || !display_) return;
  const bool score = lab_->Text("display") == "score";
  display_->SetColor(score ? Color{1, 0.76f, 0.2f, 1} : plain_);
  if (variable_)
    variable_->SetOwnWords(Words(Value(), score));
  else
    display_->SetText(Words(Value(), score));
}

void LabCounter::Readouts(std::vector<Reading>& into) {
  into.push_back({"lab.read.value", [this] { return std::to_string(Value()); }});
}

// ---- who hears of it

void LabCounter::Watch() {
  for (size_t i = 0; i < Present().size(); ++i) {  // who hears of it may take one away
    LabCounter& counter = *Present()[i];
    // A counter that OnLab has not reached yet has nothing to compare with.
    if (!*counter.last_) continue;
    const int32_t now = counter.Value();
    // The new value is stored before listeners are called, so one that changes the counter again
    // causes another event at a later tick. After the call the counter isn't touched, as it may be
    // gone.
    if (std::exchange(**counter.last_, now) != now) Changed.Get()(counter, now);
  }
}

void LabCounter::OnCreate() {
  lab_ = node().Get<LabObject>();
  variable_ = node().Get<Creator::CounterVariable>();
  display_ = variable_ ? variable_->valueDisplay.Get() : node().Below<ElementText>();
  // The text's own colour is kept, so that Show can return to it when the display is no longer a
  // score.
  if (display_) plain_ = display_->label->color();
}

void LabCounter::OnShown() { LabRunner::Ensure(); }

// The first value that a new counter hears is no change.
void LabCounter::OnLab(LabObject&, const LabChange&) {
  if (!*last_) last_ = std::optional(Value());
  Show();
}

}  // namespace Quelt::Interactables
