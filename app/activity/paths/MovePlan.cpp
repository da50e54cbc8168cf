/*
 * Turns a stored move into a timetable and answers where the thing is at a given second of it.
 * Build lays the way to the first stop into the lead, which is played once, and the stops into a
 * round, which may repeat. At finds the step that covers a time by binary search and interpolates
 * along that step's span. The queries change nothing in the plan, so the same state and the same
 * seconds give the same pose.
 */
#include "app/activity/paths/MovePlan.h"

namespace Quelt::Creator {

namespace {

constexpr float Most = 1e6f;  // metres or seconds; with more than that nothing can be measured

// x, y, z, and what else is known of a place. One that is cut short is nowhere in particular.
std::optional<std::array<float, 6>> ReadNumbers(const Json& from, JsonRules& rules) {
  std::array<float, 6> numbers{0, 0, 0, 0, 1, MoveState::NoFace};
  if (from.is_null()) return numbers;
  if (!from.is_array()) return rules.Fail("no list"), std::nullopt;
  // A list with fewer than three entries starts at 3 and so skips the loop: [5, 2] reads as the
  // origin, not as half a place. Entries after the sixth are ignored.
  for (size_t i = from.size() < 3 ? 3 : 0; i < std::min(from.size(), numbers.size()); ++i) {
    numbers[i] = from[i].is_number() ? from[i].get<float>() : NAN;
    // The negated comparison also catches NaN, which compares false with everything. That is how
    // an entry that is no number, set to NAN just above, is refused here together with values
    // beyond Most.
    if (!(std::abs(numbers[i]) <= Most)) return rules.Fail("no number"), std::nullopt;
  }
  return numbers;
}

}  // namespace

bool MoveState::Numbers::Read(Place& place, const Json& from, JsonRules& rules) {
  const auto n = ReadNumbers(from, rules);
  if (n) place.at = {(*n)[0], (*n)[1], (*n)[2]};
  return n.has_value();
}

bool MoveState::Numbers::Read(Stop& stop, const Json& from, JsonRules& rules) {
  const auto n = ReadNumbers(from, rules);
  // The order x, y, z, wait, pace, face has to stay the same as in Write.
  if (n) stop = {{{(*n)[0], (*n)[1], (*n)[2]}}, (*n)[3], (*n)[4], (*n)[5]};
  return n.has_value();
}

void MoveState::Numbers::Write(const Place& place, Json& to, JsonRules&) {
  to = Json::array({place.at.x, place.at.y, place.at.z});
}

void MoveState::Numbers::Write(const Stop& stop, Json& to, JsonRules&) {
  to = Json::array({stop.at.x, stop.at.y, stop.at.z, stop.wait, stop.pace, stop.face});
}

std::optional<MoveState> MoveState::Read(std::string_view text) {
  if (text.empty()) return std::nullopt;
  Reading<MoveState> read = Record::Read<MoveState>(text, Record::Blocks);
  return read ? std::optional(std::move(*read)) : std::nullopt;
}

double MoveState::Elapsed(double now) const {
  if (PausedAt(now)) return *paused;
  // Reaching this with paused set means that until has a value and has passed. The time then goes
  // on from where it stood: paused at 4 until 100, it is 7 at 103.
  return paused ? *paused + now - *until : std::max(0.0, now - t0);
}

float MoveState::Rounded(float metres) { return std::nearbyint(metres * 1000) / 1000; }

// ---- the plan

void MovePlan::Add(std::vector<Step>& steps, float& time, Step step, float duration) {
  // Each step starts where the one before ended, so a list stays sorted by time, which the binary
  // searches in At rely on.
  step.start = time;
  step.duration = duration;
  time += duration;
  steps.push_back(step);
}

MovePlan MovePlan::Build(const MoveState& state) {
  MovePlan plan;
  // Who goes to a point may have been told how long to take.
  const float least = state.kind == MoveState::GoTo ? 1e-5f : 0.05f;
  // The lower bound is applied to the pace and again to the product, so the divisions by speed
  // below never meet zero, even with a speed of 0.
  const float speed = std::max(state.speed * std::max(state.pace, least), least);
  plan.AddLead(state.lead, speed);
  if (state.kind == MoveState::GoTo) {
    const Vector3 there = state.lead.empty() ? Vector3{} : state.lead.back().at;
    // A last step without duration holds the final place and face. For any time after the lead,
    // the search in At ends on it.
    plan.Add(plan.lead_, plan.leadTime_, {.kind = Step::Wait, .at = there, .face = state.face}, 0);
  } else if (!state.stops.empty()) {
    plan.AddRound(state, speed);
  }
  return plan;
}

void MovePlan::AddLead(const std::vector<MoveState::Place>& places, float speed) {
  for (size_t i = 1; i < places.size(); ++i) {
    PathLine::Span leg({places[i - 1].at, places[i].at});
    const float length = leg.Length();
    // Places less than a tenth of a millimetre apart make no leg. The step's index therefore
    // counts kept legs, not places.
    if (length < 0.0001f) continue;
    legs_.push_back(std::move(leg));
    Add(lead_, leadTime_, {.kind = Step::Lead, .stop = static_cast<int>(legs_.size()) - 1}, length / speed);
  }
}

void MovePlan::AddRound(const MoveState& state, float speed) {
  const int count = static_cast<int>(state.stops.size());
  // With too few stops a repeating move is played once: there and back needs two, a loop three.
  const bool back = state.repeat == "pingpong" && count > 1, round = state.repeat == "loop" && count > 2;
  repeats_ = back || round;
  std::vector<Vector3> places;
  for (const MoveState::Stop& stop : state.stops) places.push_back(stop.at);
  line_ = PathLine::Build(std::move(places), state.shape, round);

  const auto wait = [&](int i) {
    const MoveState::Stop& stop = state.stops[static_cast<size_t>(i)];
    Add(round_, roundTime_, {.kind = Step::Wait, .stop = i, .at = stop.at, .face = stop.face},
        std::max(stop.wait, 0.0f));
  };
  const auto travel = [&](int i, bool backwards) {
    // Seven metres at pace 0.5 and speed 1.4 take 10 seconds.
    const float pace = std::clamp(state.stops[static_cast<size_t>(i)].pace, 0.05f, 10.0f);
    Add(round_, roundTime_, {.kind = Step::Part, .stop = i, .backwards = backwards},
        line_.spans()[static_cast<size_t>(i)].Length() / (pace * speed));
  };
  // On the way there and back the last stop is left to the second loop, or it would be waited at
  // twice. Three stops give: wait 0, travel, wait 1, travel, wait 2, back, wait 1, back. A closed
  // line has a span for its last stop too, which leads to the first.
  for (int i = 0; i < count - (back ? 1 : 0); ++i) {
    wait(i);
    if (i < static_cast<int>(line_.spans().size())) travel(i, false);
  }
  for (int i = count - 1; back && i > 0; --i) {
    wait(i);
    travel(i - 1, true);
  }
}

double MovePlan::Total() const {
  return repeats_ ? std::numeric_limits<double>::infinity() : double{leadTime_} + double{roundTime_};
}

float MovePlan::InRound(double seconds, int* laps) const {
  double inside = seconds - leadTime_;
  if (repeats_ && roundTime_ > 0.0001f) {
    // After a lead of 2 seconds, with rounds of 10, second 35 is 3 laps and 3 seconds into the
    // next. The lap count is capped so that it fits an int.
    const double rounds = std::floor(inside / roundTime_);
    if (laps) *laps = static_cast<int>(std::min(rounds, 1e9));
    inside -= rounds * roundTime_;
  }
  return static_cast<float>(std::clamp(inside, 0.0, double{roundTime_}));
}

MovePlan::Pose MovePlan::At(double seconds) const {
  if (!lead_.empty() && (seconds < leadTime_ || round_.empty())) {
    const auto step =
        std::partition_point(lead_.begin(), lead_.end() - 1, [&](const Step& s) { return s.end() < seconds; });
    return At(*step, seconds - step->start);
  }
  if (round_.empty()) return {};
  const float inside = InRound(seconds);
  // With <= a stop without a wait is passed over in favour of the travel that starts at the same
  // moment. The search leaves out the last step, so a time past the end stays on that one.
  const auto step =
      std::partition_point(round_.begin(), round_.end() - 1, [&](const Step& s) { return s.end() <= inside; });
  return At(*step, inside - step->start);
}

MovePlan::Pose MovePlan::At(const Step& step, double inside) const {
  if (step.kind == Step::Wait) return {step.at, {}, true, step.face, &step};
  const PathLine::Span& span = (step.kind == Step::Lead ? legs_ : line_.spans())[static_cast<size_t>(step.stop)];
  // A step of next to no duration counts as done. Going backwards, a quarter of the time means
  // three quarters along the span, with the heading turned round.
  float share = step.duration > 0.00001f ? Clamp01(static_cast<float>(inside) / step.duration) : 1;
  if (step.backwards) share = 1 - share;
  const auto [position, heading] = span.At(span.Length() * share);
  return {position, step.backwards ? -heading : heading, false, step.face, &step};
}

MovePlan::Stage MovePlan::Reached(double seconds) const {
  Stage reached;
  if (seconds < leadTime_) return reached;
  const float inside = InRound(seconds, &reached.laps);
  for (const Step& step : round_) {
    // A wait begins at the moment of arrival, so the last one begun is the stop reached. The
    // tolerance absorbs rounding in the summed times.
    if (step.start > inside + 0.0001f) break;
    if (step.kind == Step::Wait) reached.stop = step.stop;
  }
  return reached;
}

float MovePlan::Progress(double seconds) const {
  // Without a round the lead is the whole move, and an empty plan counts as finished. With a
  // round, the lead stays at 0.
  if (roundTime_ <= 0.0001f) return leadTime_ > 0.0001f ? Clamp01(static_cast<float>(seconds / leadTime_)) : 1;
  return seconds <= leadTime_ ? 0 : InRound(seconds) / roundTime_;
}

}  // namespace Quelt::Creator
