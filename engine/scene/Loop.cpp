/*
 * Drives each frame: Loop::Frame runs the phases in a fixed order, and the frame lists call the
 * components' handlers within it. A new component waits in starting until RunStarts, then Join
 * puts it into a list for each kind it handles, grouped by order. Leaving a list only blanks the
 * place, and the gaps close after the group's run, so handlers may add and remove on the way. The
 * Graveyard holds what is to end later until the sweep that closes the frame.
 */
#include "engine/scene/Loop.h"

#include <algorithm>

#include "base/PerRun.h"
#include "base/Workers.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Node.h"
#include "engine/scene/Waits.h"

namespace {

struct Lists {
  FrameList byKind[3]{FrameList(FrameList::Frames), FrameList(FrameList::LateFrames), FrameList(FrameList::Steps)};
  std::vector<Own<Component>> starting, woken;
  bool late = false;  // late frames are under way
};
PerRun<Lists> lists;
PerRun<Loop> loop;

struct Ending {
  std::vector<Own<Node>> nodes;
  std::vector<Own<Component>> components;
  std::vector<Own<Object>> memory;
};
PerRun<Ending> ending;

constexpr int MostSteps = 10;  // in one frame; a slower machine sees game time slow down instead
constexpr ComponentType::Handler HandlerOf[] = {ComponentType::Frame, ComponentType::LateFrame, ComponentType::Step};

}  // namespace

Loop& Loop::Now() { return loop; }

void Loop::Frame(double realDelta) {
  Loop& now = loop;
  now.scenes();
  Clock::Advance(realDelta);
  Waits::BeginFrame();
  now.input();
  Workers::Deliver();
  now.network();
  // Counts game time, so physics slows down with the scale.
  now.stepRest += Clock::Delta();
  for (int i = 0; i < MostSteps && now.stepRest >= Clock::Step(); ++i) {
    now.stepRest -= Clock::Step();
    FrameList::RunKind(FrameList::Steps);
    now.step();
    Waits::ResumeStep();
  }
  // After a third of a second, ten steps of 0.02 s leave about 0.13 s. All but one step of that is
  // dropped, so no backlog builds up over slow frames.
  now.stepRest = std::min(now.stepRest, Clock::Step());
  now.settle();
  FrameList::RunStarts();
  FrameList::RunKind(FrameList::Frames);
  Waits::ResumeFrame();
  now.animate();
  FrameList::RunKind(FrameList::LateFrames);
  now.beforeCanvases();
  now.layout();
  now.draw();
  Waits::ResumeEnd();
  Graveyard::Sweep();
}

size_t FrameList::Find(int order) const {
  // Gives the first group whose order isn't smaller, which is also where a missing one belongs:
  // with groups -500 and 0, order 0 gives 1 and 100 gives 2.
  auto found = std::lower_bound(groups_.begin(), groups_.end(), order,
                                [](const auto& group, int wanted) { return group->order < wanted; });
  return static_cast<size_t>(found - groups_.begin());
}

void FrameList::Add(Component& component) {
  int order = component.type().order;
  size_t at = Find(order);
  if (at == groups_.size() || groups_[at]->order != order) {
    // Groups are held by pointer, so the one that Run is going through stays put when this
    // insertion shifts the entries.
    groups_.insert(groups_.begin() + static_cast<ptrdiff_t>(at), std::make_unique<Group>(Group{order, {}}));
  }
  component.slots_[kind_] = static_cast<int32_t>(groups_[at]->members.size());
  groups_[at]->members.push_back(&component);
}

void FrameList::Remove(Component& component) {
  int32_t slot = std::exchange(component.slots_[kind_], -1);
  if (slot < 0) return;
  Group& group = *groups_[Find(component.type().order)];
  // Erasing here would shift the members under a run and make their slots wrong.
  group.members[static_cast<size_t>(slot)] = nullptr;
  group.gaps = true;
}

// Components that join during the run wait for the next one.
template <class F>
void FrameList::Run(F call) {
  for (size_t at = 0; at < groups_.size();) {
    Group& group = *groups_[at];
    for (size_t i = 0, count = group.members.size(); i < count; ++i) {
      try {
        // Shares i with the outer loop: when a call throws, that one goes on with the next member.
        for (; i < count; ++i) {
          if (Component* component = group.members[i]) call(*component);
        }
      } catch (...) {
        // The component may have left the list before it threw, and then its place is null.
        LogEscaped(group.members[i] ? group.members[i]->type().Name().c_str() : "A component",
                   std::current_exception());
      }
    }
    if (std::exchange(group.gaps, false)) {
      std::erase(group.members, nullptr);
      // Closing gaps moves members: A, null, B becomes A, B, and B's slot goes from 2 to 1.
      for (size_t i = 0; i < group.members.size(); ++i) group.members[i]->slots_[kind_] = static_cast<int32_t>(i);
    }
    // Merely counting up would run this group twice if a smaller order was inserted before it.
    at = Find(group.order) + 1;  // groups may have been added
  }
}

// A component woken by one of them still has its own OnLateFrame in this frame, once.
void FrameList::RunLate(FrameList& list) {
  lists->late = true;
  list.Run([](Component& component) { component.OnLateFrame(); });
  // Cleared before the loop below, because Wake adds to woken only while this is set: the vector
  // can't grow while it is walked.
  lists->late = false;
  std::vector<Own<Component>>& woken = lists->woken;
  for (const Own<Component>& component : woken) {
    // It has rested again or left since it was woken.
    if (component->slots_[LateFrames] < 0) continue;
    try {
      component->OnLateFrame();
    } catch (...) {
      LogEscaped(component->type().Name().c_str(), std::current_exception());
    }
  }
  woken.clear();
}

void FrameList::Rest(Component& component) {
  // Steps aren't touched: OnStep goes on while a component rests.
  for (Kind kind : {Frames, LateFrames}) lists->byKind[kind].Remove(component);
}

void FrameList::Wake(Component& component) {
  // Read before Join fills the slots. Only one that rested needs the extra call; the others have
  // their turn in the list.
  const bool rested = component.slots_[Frames] < 0 && component.slots_[LateFrames] < 0;
  Join(component);
  if (rested && lists->late && component.slots_[LateFrames] >= 0) lists->woken.push_back(Own<Component>(&component));
}

void FrameList::RunKind(Kind kind) {
  FrameList& list = lists->byKind[kind];
  switch (kind) {
    case Frames: return list.Run([](Component& component) { component.OnFrame(); });
    case LateFrames: return RunLate(list);
    case Steps: return list.Run([](Component& component) { component.OnStep(); });
  }
}

void FrameList::Join(Component& component) {
  using Type = ComponentType;
  // Types without these handlers enter no list, and their started_ stays false.
  if (!(component.type().handlers & (Type::Start | Type::Frame | Type::LateFrame | Type::Step))) return;
  if (!component.started_) {
    lists->starting.push_back(Own<Component>(&component));
    return;
  }
  for (int kind = 0; kind < 3; ++kind) {
    if (component.type().Handles(HandlerOf[kind]) && component.slots_[kind] < 0) lists->byKind[kind].Add(component);
  }
}

void FrameList::Leave(Component& component) {
  for (int kind = 0; kind < 3; ++kind) lists->byKind[kind].Remove(component);
}

void FrameList::RunStarts() {
  std::vector<Own<Component>>& starting = lists->starting;
  if (starting.empty()) return;
  for (size_t i = 0; i < starting.size(); ++i) {  // what starts may wake others: they start in this frame too
    // Held by a copy, since OnStart may make the vector grow and move its entries.
    Own<Component> component = starting[i];
    // One switched off meanwhile keeps started_ false, so enabling it queues it again. One queued
    // twice, by going off and on before its start, is skipped the second time.
    if (!component->awake_ || std::exchange(component->started_, true)) continue;
    try {
      if (component->type().Handles(ComponentType::Start)) component->OnStart();
    } catch (...) {
      LogEscaped(component->type().Name().c_str(), std::current_exception());
    }
    if (component->awake_) Join(*component);
  }
  starting.clear();
}

void Graveyard::Bury(Own<Object> memory) { ending->memory.push_back(std::move(memory)); }
void Graveyard::EndLater(Node& node) { ending->nodes.push_back(Own<Node>(&node)); }
void Graveyard::EndLater(Component& component) { ending->components.push_back(Own<Component>(&component)); }

void Graveyard::Sweep() {
  Ending& now = ending;
  for (size_t i = 0; i < now.components.size(); ++i) {
    Own<Component> component = now.components[i];
    // What was put down twice, or has ended in the meantime, isn't ended again.
    if (!component->Ended()) DestroyNow(*component);
  }
  for (size_t i = 0; i < now.nodes.size(); ++i) {
    Own<Node> node = now.nodes[i];
    if (!node->Ended()) DestroyNow(*node);
  }
  now.components.clear();
  now.nodes.clear();
  while (!now.memory.empty()) {
    // Freeing may bury more. That lands in a fresh list, and the rounds go on until one adds
    // nothing.
    auto memory = std::exchange(now.memory, {});
    memory.clear();
    if (now.memory.empty()) {
      now.memory = std::move(memory);  // its room serves the next frame
      break;
    }
  }
}
