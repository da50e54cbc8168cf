/*
 * Takes a component through its life. Refresh weighs its node, its own switch and its count of
 * offs against awake_, and calls the handlers for the difference. Finish ends it for good and
 * leaves its memory to the Graveyard. What a handler throws is logged here and doesn't reach the
 * caller.
 */
#include "engine/scene/Component.h"

#include <cxxabi.h>

#include "engine/scene/Loop.h"
#include "engine/scene/Node.h"

uint32_t ComponentType::NextId() {
  static uint32_t last = 0;
  return ++last;
}

// New entries are 0, which As takes as not yet worked out. The 64 to spare save growing again for
// each new type.
void ComponentType::MakeRoom(std::vector<int32_t>& casts, uint32_t id) { casts.resize(id + 64); }

std::string ComponentType::Name() const {
  int status = 0;
  char* readable = abi::__cxa_demangle(info->name(), nullptr, nullptr, &status);
  std::string name = status == 0 ? readable : info->name();
  std::free(readable);
  return name;
}

void Component::SetEnabled(bool enabled) {
  if (enabled == enabled_) return;
  enabled_ = enabled;
  Refresh();
}

void Component::CountOff(int by) {
  // Only the step between none and some matters: a second off on top of the first changes nothing.
  const bool before = offs_ > 0;
  offs_ = static_cast<int16_t>(offs_ + by);
  if (before != (offs_ > 0)) Refresh();
}

namespace {
void Call(Component& component, ComponentType::Handler handler, void (Component::*method)()) {
  if (!component.type().Handles(handler)) return;
  try {
    (component.*method)();
  } catch (...) {
    LogEscaped(component.type().Name().c_str(), std::current_exception());
  }
}
}  // namespace

void Component::Refresh() {
  bool shown = node_->shown() && !Ended();
  if (shown && !created_) {
    // Set before the call, so that a Refresh from within OnCreate doesn't create it twice.
    // OnCreate may also hide the node or end the component, so shown is read again after it.
    created_ = true;
    Call(*this, ComponentType::Create, &Component::OnCreate);
    shown = node_->shown() && !Ended();
  }
  if (!shown) StopRoutines();
  bool wanted = shown && enabled_ && !offs_;
  if (wanted == awake_) return;
  awake_ = wanted;
  if (awake_) {
    Call(*this, ComponentType::Enable, &Component::OnEnable);
    // OnEnable may have switched it off again, and then it must stay out of the lists.
    if (awake_) FrameList::Join(*this);
  } else {
    FrameList::Leave(*this);
    Call(*this, ComponentType::Disable, &Component::OnDisable);
  }
}

void Component::Rest() { FrameList::Rest(*this); }
void Component::Wake() {
  if (awake_ && started_) FrameList::Wake(*this);
}

// Its memory stays until the frame ends, and its node stays in memory as long as it does.
void Component::Finish() {
  if (Ended()) return;
  Own<Component> keep(this);
  dying_ = true;
  enabled_ = false;
  StopRoutines();
  if (awake_) {
    awake_ = false;
    FrameList::Leave(*this);
    Call(*this, ComponentType::Disable, &Component::OnDisable);
  }
  if (created_) Call(*this, ComponentType::Destroy, &Component::OnDestroy);
  // OnDisable and OnDestroy could still start routines, since Run refuses an ended component only
  // after End.
  StopRoutines();
  End();
  keptNode_ = Own<Object>(node_);
  Graveyard::Bury(keep);
}

Ref<RunningRoutine> Component::Run(Routine routine) {
  if (!node_->shown() || Ended()) return nullptr;
  auto running = Make<RunningRoutine>(std::move(routine));
  std::erase_if(routines_, [](const auto& old) { return old->Ended(); });
  // Listed before its first step, so that StopRoutines finds it even when called from that step.
  routines_.push_back(running);
  running->Continue();
  return running;
}

void Component::StopRoutines() {
  if (routines_.empty()) return;
  auto all = std::exchange(routines_, {});
  for (const Own<RunningRoutine>& routine : all) {
    routine->Stop();
    if (!routine->Ended()) routines_.push_back(routine);  // it is the one that called
  }
}
