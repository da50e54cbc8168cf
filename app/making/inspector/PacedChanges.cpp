#include "app/making/inspector/PacedChanges.h"

#include "app/making/editing/QueltEditRecorder.h"
#include "app/space/media/QueltElementTraits.h"
#include "engine/input/Fingers.h"
#include "engine/input/Mouse.h"
#include "engine/scene/Clock.h"

void PacedChanges::Send(RuntimeMadeObject& element, const std::string& properties, bool paced) {
  auto& waiting = element.node().Need<PacedChanges>();
  waiting.properties_ = properties;
  QueltElementTraits::Apply(element.node(), properties);
  waiting.Paced(paced);
}

void PacedChanges::Take(std::string call, RoomValue value, bool paced) {
  Show(call, value);
  calls_.insert_or_assign(std::move(call), std::move(value));
  Paced(paced);
}

// Its record changes when the room tells it.
void PacedChanges::Show(const std::string& call, const RoomValue& value) {
  if (auto* net = node().Get<NetView>()) net->view().calls.Run(call, {value}, {.view = &net->view(), .play = true});
}

// All changes during one hold of a slider are one step of undo, however long it takes.
bool PacedChanges::Pulled() {
  const Mouse* mouse = Mouse::Current();
  return (mouse && mouse->Held()) || Fingers::Primary();
}

// All things that wait are told in the same frame, so that what was changed together is one step of undo.
int64_t PacedChanges::Turn() { return static_cast<int64_t>(Clock::RealTime() / SendEvery); }

void PacedChanges::Paced(bool paced) {
  if (!enabled()) turn_ = Turn();
  SetEnabled(true);
  // Nothing goes on in what is switched off.
  if (!paced || !ActiveAndEnabled()) Flush();
}

void PacedChanges::Flush() {
  auto* thing = node().Get<RuntimeMadeObject>();
  if ((!properties_ && calls_.empty()) || !thing || thing->beingDeleted) return;
  if (properties_) thing->SetElementProps(*std::exchange(properties_, {}));
  for (auto& [call, value] : std::exchange(calls_, {})) {
    RuntimeMadeObject::Changing.Get()(*thing);
    if (auto* net = node().Get<NetView>()) net->Keep(call, RoomList{value});
  }
  if (QueltEditRecorder::Instance) QueltEditRecorder::Instance->Hold(*thing, Pulled() && ActiveAndEnabled());
}

// Values that come back from the room meanwhile are older than those shown here.
void PacedChanges::OnFrame() {
  if (std::exchange(turn_, Turn()) != turn_) {
    if (properties_ || !calls_.empty()) return Flush();
    if (Pulled()) return;
    if (QueltEditRecorder::Instance) QueltEditRecorder::Instance->Hold(*node().Get<RuntimeMadeObject>(), false);
    return SetEnabled(false);
  }
  if (properties_) QueltElementTraits::Apply(node(), *properties_);
  for (const auto& [call, value] : calls_) Show(call, value);
}

std::string PacedChanges::PropertiesOf(const RuntimeMadeObject& element) {
  auto* waiting = element.node().Get<PacedChanges>();
  return waiting && waiting->properties_ ? *waiting->properties_ : element.CurrentProps();
}

void PacedChanges::FlushAll() {
  for (const RuntimeMadeObject* thing : RuntimeMadeObject::All.Get()) {
    if (auto* waiting = thing->node().Get<PacedChanges>()) waiting->Flush();
  }
}

bool PacedChanges::Waits(const RuntimeMadeObject& element) {
  auto* waiting = element.node().Get<PacedChanges>();
  return waiting && waiting->enabled();
}
