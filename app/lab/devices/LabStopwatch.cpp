/*
 * Keeps a stopwatch in the state of its lab object and shows it. "run" is the clock time of the
 * start, or null while it stands; "acc" holds the seconds from before that start; "laps" holds
 * total times. A button or script goes through the member Press, which sends a deed with the time
 * of the press, and the free Press changes the state. Elapsed works out the time from that state,
 * so nothing has to be counted on each frame.
 */
#include "app/lab/devices/LabStopwatch.h"

#include "app/lab/core/LabDeeds.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/core/LabState.h"
#include "app/lab/devices/InstrumentPlan.h"
#include "app/space/nodes/ElementText.h"
#include "base/Numbers.h"
#include "engine/physics/Collider.h"

namespace Quelt::Interactables {

namespace {

// With "acc" 12 and "run" 100, the clock at 105.5 gives 17.5 seconds. A start that lies ahead of
// `now` adds nothing rather than taking time away.
double ElapsedAt(const LabObject& lab, double now) {
  const double before = AsNumber(lab.State("acc")).value_or(0);
  const auto since = AsNumber(lab.State("run"));
  return since ? before + std::max(now - *since, 0.0) : before;
}

// The time of the press counts, not the time at which the deciding device heard of it.
Json Press(LabDeed& deed) {
  constexpr double Latest = 3;  // seconds
  LabObject& lab = deed.lab();
  // A press without a time counts as now, one from the future too, and one 10 seconds old as 3
  // seconds old.
  const double now = LabNet::Clock(),
               at = std::clamp(AsNumber(PartOf(deed.with, "at")).value_or(now), now - Latest, now);
  const std::string what = TextOf(deed.with, "what");
  const bool running = !lab.State("run").is_null();
  if (what == "start" && !running) {
    lab.SetState("run", at);
  } else if (what == "stop" && running) {
    // Both change together, so that the running stretch is never counted twice or lost.
    lab.SetStates({{"acc", ElapsedAt(lab, at)}, {"run", nullptr}});
  } else if (what == "lap") {
    Json laps = lab.State("laps");
    if (!laps.is_array()) laps = Json::array();
    // A full list loses its oldest lap.
    if (laps.size() >= LabStopwatch::MostLaps) laps.erase(laps.begin());
    laps.push_back(std::nearbyint(ElapsedAt(lab, at) * 100) / 100);
    lab.SetState("laps", std::move(laps));
  } else if (what == "reset") {
    lab.SetStates({{"acc", 0}, {"run", nullptr}, {"laps", Json::array()}});
  } else {
    // Also for a start while it runs or a stop while it stands: the state stays, and the empty
    // answer raises no Pressed event.
    return {};
  }
  return what;
}

template <void (LabStopwatch::*press)()>
void On(LabObject& lab) {
  if (auto* watch = lab.node().Get<LabStopwatch>()) (watch->*press)();
}

}  // namespace

void LabStopwatch::Boot() {
  // The full name picks the free function; plain Press would mean the member here.
  LabDeeds::Add("watch", &Quelt::Interactables::Press, {.blocks = {"lab_watch"}});
  // "run" is a point on the clock and has to shift with it; "acc" and the laps are lengths of
  // time.
  LabState::HasTimes("run", [](Json& since, double by) { since = AsNumber(since).value_or(0) + by; });
  LabKinds::Run(Kind, "startstop", &On<&LabStopwatch::StartStop>);
  LabKinds::Run(Kind, "lap", &On<&LabStopwatch::Lap>);
  LabKinds::Run(Kind, "reset", &On<&LabStopwatch::ResetByHand>);
}

void LabStopwatch::Build(Node& root) {
  InstrumentPlan().Hang(root, "stopwatch");
  ElementText& display = ElementText::Build(root);
  display.node().name = "_Display";
  display.node().SetLocalPosition({0, 0.046f, -0.0178f});
  display.SetSize(0.165f);
  display.SetColor({0.08f, 0.1f, 0.08f, 1});
  root.Add<Collider>([](Collider& box) { box.SetBox({0, 0.0425f, 0}, {0.094f, 0.085f, 0.04f}); });
  root.Add<LabStopwatch>([&](LabStopwatch& watch) { watch.display = display; });
}

bool LabStopwatch::Running() const { return !lab().State("run").is_null(); }
double LabStopwatch::Elapsed() const { return ElapsedAt(lab(), LabNet::Clock()); }

void LabStopwatch::Press(const char* what, As who) {
  const Json with{{"what", what}, {"at", LabNet::Clock()}};
  const LabDeeds::Then then{this, [this](const Json& pressed) {
                              if (pressed.is_string()) (*Pressed)(*this, pressed.get_ref<const std::string&>());
                            }};
  if (who == As::Script)
    LabDeeds::AskByScript(lab(), "watch", with, then);
  else
    LabDeeds::Ask(lab(), "watch", with, then);
}

void LabStopwatch::Run(bool run, As who) {
  // Asks only for a real change, so a script may call this repeatedly.
  if (run != Running()) Press(run ? "start" : "stop", who);
}

void LabStopwatch::Lap() { Press("lap", As::Player); }
void LabStopwatch::ResetWatch(As who) { Press("reset", who); }

std::string LabStopwatch::Words(double seconds) {
  // The small addition makes up for binary fractions: 0.29 * 100 comes out just below 29 and would
  // be cut to 28.
  const auto hundredths = static_cast<int64_t>(std::max(seconds, 0.0) * 100 + 1e-6);
  const auto two = [](int64_t number) { return (number < 10 ? "0" : "") + std::to_string(number); };
  // 75.5 seconds are 7550 hundredths: 1 minute, 15 seconds, 50 hundredths. There are no hours; the
  // minutes just go on.
  return two(hundredths / 6000) + ":" + two(hundredths / 100 % 60) + "." + two(hundredths % 100);
}

// The last laps are those that one compares.
void LabStopwatch::Readouts(std::vector<Reading>& into) {
  constexpr size_t Shown = 3;
  into.push_back({"lab.read.time", [this] { return Words(Elapsed()); }});
  const Json& laps = lab().State("laps");
  const size_t count = laps.is_array() ? laps.size() : 0;
  // Counted from the end, so that each line keeps meaning the last lap, the one before it, and so
  // on when new ones come in.
  for (size_t back = std::min(count, Shown); back > 0; --back) {  // others may press while one reads
    into.push_back({"lab.read.lap", [this, back] {
                      const Json& now = lab().State("laps");
                      if (!now.is_array() || now.size() < back) return Words(0);
                      const size_t i = now.size() - back;
                      // Laps are stored as totals: after 10 and 25 the second lap reads 15. The
                      // first counts from zero.
                      return Words(AsNumber(now[i]).value_or(0) - (i ? AsNumber(now[i - 1]).value_or(0) : 0));
                    }});
  }
}

void LabStopwatch::OnFrame() {
  if (display) display->SetText(Words(Elapsed()));
  // One last text is set before it rests, so the display keeps the final time; OnLab wakes it
  // again.
  if (!Running()) Rest();
}

}  // namespace Quelt::Interactables
