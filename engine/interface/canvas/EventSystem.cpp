/*
 * Enabled event systems stand in one list, and the last is current. Update lets that one drop a
 * selection that isn't shown any more, then gives the frame to its first active input module.
 */
#include "engine/interface/canvas/EventSystem.h"

#include "base/PerRun.h"

namespace {
PerRun<std::vector<EventSystem*>> awake;  // the current one last
}

EventSystem* EventSystem::Current() { return awake->empty() ? nullptr : awake->back(); }

void EventSystem::MakeCurrent() {
  if (!ActiveAndEnabled()) return;
  std::erase(*awake, this);
  awake->push_back(this);
}

// The one that was there first goes on.
void EventSystem::OnEnable() { awake->insert(awake->begin(), this); }

void EventSystem::OnDisable() {
  Select(nullptr);
  std::erase(*awake, this);
}

void EventSystem::Select(Node* node) {
  if (selected_->Get() == node) return;
  Node* before = selected_->Get();
  // Stored before the handlers run, so that they already find the new node selected.
  selected_ = Ref<Node>(node);
  Events::Send<DeselectHandler>(before, &DeselectHandler::OnDeselect);
  // A deselect handler may have selected something else; then this node isn't told that it was
  // selected.
  if (selected_->Get() == node) Events::Send<SelectHandler>(node, &SelectHandler::OnSelect);
}

void EventSystem::Update() {
  EventSystem* system = Current();
  if (!system) return;
  if (Node* node = system->selected(); node && !node->shown()) system->Select(nullptr);
  for (size_t i = 0; i < system->node().components().size(); ++i) {
    Own<Component> component = system->node().components()[i];
    InputModule* module = component->ActiveAndEnabled() ? As<InputModule>(*component) : nullptr;
    if (module) return module->Process(*system);
  }
}
