/*
 * Reads programmes from a text, steps through choosing, describing and confirming on a small
 * screen, and plays a run by shutting the lid for a few seconds. ActivateThermo locks what is
 * inside and reports it to the protocol. If the step is accepted, the protocol calls back into
 * melangeInThermo, so the liquids change when the run starts, not when it ends. OnFrame watches
 * the clock, opens the machine again and swings the lid.
 */
#include "app/worlds/practical/SDK_Chimie_Thermocycleur.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/worlds/practical/BenchPlace.h"
#include "app/worlds/practical/SDK_Chimie_Protocol.h"
#include "app/worlds/practical/SDK_Chimie_Wobble.h"
#include "app/worlds/practical/SDK_ObjectControl.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

using Quelt::UI::QueltLoc;

// "Programme:A:" starts a programme called A, since the name is the part after the first colon.
// Lines before the first such heading are dropped, as there is no programme to hold them.
void SDK_Chimie_Thermocycleur::ReadProgrammes(std::string_view text) {
  programmes_.clear();
  for (const std::string& line : Text::Lines(text)) {
    const std::vector<std::string> parts = Text::Split(line, ":");
    if (line.find("Programme") != std::string::npos && parts.size() > 1)
      programmes_.push_back({parts[1], {}});
    else if (!programmes_.empty() && !Text::IsBlank(line))
      programmes_.back().lines.push_back(line);
  }
  // Keeps chosen_ a valid index: 4 becomes 2 when three programmes are left. The inner max keeps
  // the upper bound at 0 for an empty list, as clamp needs bounds in order.
  chosen_ = std::clamp(chosen_, 0, std::max(static_cast<int>(programmes_.size()) - 1, 0));
  line_ = 0;
  Changed();
}

// ---- its screen

void SDK_Chimie_Thermocycleur::Move(int by) {
  // The line that picks the chosen programme would index an empty list without this.
  if (programmes_.empty()) return;
  showsReady_ = false;
  const Programme& chosen = programmes_[static_cast<size_t>(chosen_)];
  if (state_ == SelectionEtape)
    chosen_ = std::clamp(chosen_ + by, 0, static_cast<int>(programmes_.size()) - 1);
  else if (state_ == DescriptionEtape)
    line_ = std::clamp(line_ + by, 0, std::max(static_cast<int>(chosen.lines.size()) - 1, 0));
  Changed();
}

void SDK_Chimie_Thermocycleur::IncrementeEtape() {
  showsReady_ = false;
  // The description opens at its first line, whichever programme was read before; DecrementeEtape
  // sees to the same on the way back.
  if (state_ == SelectionEtape) line_ = 0;
  if (state_ != ValidationEtape) state_ = static_cast<EtatThermo>(state_ + 1);
  Changed();
}

void SDK_Chimie_Thermocycleur::DecrementeEtape() {
  showsReady_ = false;
  if (state_ == ValidationEtape) line_ = 0;
  if (state_ != SelectionEtape) state_ = static_cast<EtatThermo>(state_ - 1);
  Changed();
}

std::string SDK_Chimie_Thermocycleur::Screen(const std::function<bool(const std::string&)>& fits) const {
  if (programmes_.empty()) return "";
  const auto chosen = programmes_.begin() + chosen_;
  std::string shown = QueltLoc::Get("practical.cycler.programme", {chosen->name}) + "\n";
  // Asks about the whole text with the new line in it. The first line that doesn't fit makes this
  // false and ends the loops below, so a later, shorter line can't slip in after a gap.
  const auto add = [&](const std::string& line) {
    if (!fits(shown + line + "\n")) return false;
    shown += line + "\n";
    return true;
  };
  // From a start until the next button the last page shows, whatever state_ is. Once the run is
  // over, running_ is false and the same page says ready.
  const EtatThermo state = showsReady_ ? ValidationEtape : state_;
  if (state == SelectionEtape) {
    // The chosen programme stands on top and only those after it follow, so moving the choice
    // scrolls the list.
    shown = QueltLoc::Get("practical.cycler.choose") + "\n<b>" + chosen->name + "</b>\n";
    for (auto next = chosen + 1; next != programmes_.end() && add(next->name); ++next) {}
  } else if (state == DescriptionEtape) {
    for (auto line = chosen->lines.begin() + line_; line != chosen->lines.end() && add(*line); ++line) {}
  } else {
    add(QueltLoc::Get(running_ ? "practical.cycler.runs" : "practical.cycler.ready"));
  }
  return shown;
}

// ---- what is in it

std::vector<Node*> SDK_Chimie_Thermocycleur::DansLeThermo() const {
  constexpr float InPlace = 0.02f;
  std::vector<Node*> inside;
  const SDK_Chimie_Protocol* bench = SDK_Chimie_Protocol::Current.Get();
  if (!bench) return inside;
  const std::vector<BenchPlace*> holes = node().AllBelow<BenchPlace>(false);
  for (SDK_ObjectControl* thing : bench->node().AllBelow<SDK_ObjectControl>(false)) {
    // Goal is compared, not the present position, so a tube still gliding into its hole already
    // counts as inside.
    if (thing->HeldBy() == SDK_ObjectControl::None && std::ranges::any_of(holes, [&](const BenchPlace* hole) {
          return Distance(hole->node().position(), thing->Goal()) < InPlace;
        }))
      inside.push_back(&thing->node());
  }
  return inside;
}

void SDK_Chimie_Thermocycleur::melangeInThermo(const infoTp::Etape& etape) {
  for (const Node* thing : DansLeThermo()) {
    auto* liquid = thing->Below<SDK_Chimie_Wobble>();
    // A thing without liquid gets end() as well, so the check below skips it before the null
    // pointer is used. Liquids that the step doesn't name stay as they are.
    const auto becomes = liquid ? etape.correspondance.find(liquid->Get_name()) : etape.correspondance.end();
    if (becomes == etape.correspondance.end()) continue;
    liquid->Set_name(becomes->second);
    liquid->SetColor(SDK_Chimie_Protocol::Current->AskCarateristique(becomes->second));
  }
}

// ---- running

// Tubes under the lid stay there until it opens.
void SDK_Chimie_Thermocycleur::Shut(bool shut) {
  running_ = shut;
  if (shut) {
    for (const Node* thing : DansLeThermo()) thing->Get<SDK_ObjectControl>()->locked = true;
  } else if (const SDK_Chimie_Protocol* bench = SDK_Chimie_Protocol::Current.Get()) {
    // Everything may have been put back meanwhile: what was inside can be anywhere.
    for (SDK_ObjectControl* thing : bench->node().AllBelow<SDK_ObjectControl>(false)) thing->locked = false;
  }
  // The holes are shut along with the lid and open again with it.
  for (BenchPlace* hole : node().AllBelow<BenchPlace>(false)) hole->shut = shut;
}

// Shutting comes first, so the tubes are locked before the protocol hears of them. Wake is needed
// because OnFrame rests while the lid stands open.
void SDK_Chimie_Thermocycleur::ActivateThermo() {
  Shut(true);
  endsAt_ = Clock::Time() + Runs;
  showsReady_ = true;
  Wake();
  Changed();
  SendEventThermoProtocol();
}

float SDK_Chimie_Thermocycleur::Done() const {
  // With a run of 4 seconds that ends at 10, time 7 gives 1 - 3/4 = 0.25. Before the first run
  // endsAt_ is 0, which clamps to 1.
  return Clamp01(static_cast<float>(1 - (endsAt_ - Clock::Time()) / Runs));
}

void SDK_Chimie_Thermocycleur::SendEventThermoProtocol() {
  std::vector<std::string> names;
  for (const Node* thing : DansLeThermo()) {
    if (const auto* liquid = thing->Below<SDK_Chimie_Wobble>()) names.push_back(liquid->Get_name());
  }
  // Without liquids or a programme nothing is reported, yet the lid has shut and the run goes on.
  // The answer to the report doesn't stop it either.
  if (names.empty() || programmes_.empty()) return;
  infoTp::Etape report;
  report.type_etape = infoTp::thermo;
  report.programme = programmes_[static_cast<size_t>(chosen_)].name;
  report.setUpNom(Text::Join(names, "/"), "", "");
  SDK_Chimie_Protocol::Report(node(), report);
}

void SDK_Chimie_Thermocycleur::OnFrame() {
  constexpr float Speed = 240;  // degrees a second
  if (running_ && Clock::Time() >= endsAt_) {
    Shut(false);
    Changed();
  }
  const float goal = running_ ? ShutLid : OpenLid, step = Speed * Clock::Delta();
  // Clamping the goal to one step around the present angle moves the lid towards it without
  // overshooting. From 90 towards 5 with a frame of 0.1 seconds, the step is 24 and the angle
  // becomes 66. It lands exactly on the goal, so the comparison below can use ==.
  angle_ = std::clamp(goal, angle_ - step, angle_ + step);
  if (lid) lid->SetLocalRotation(Quaternion::Around(Right, angle_));
  // During a run it must stay awake even with the lid still, or nobody would notice that the time
  // is up.
  if (!running_ && angle_ == goal) Rest();
}
