#include "app/people/pointing/Absence.h"

#include <unordered_set>

#include "app/files/models/QueltPartMerge.h"
#include "base/PerRun.h"

namespace {

PerRun<std::unordered_multiset<const Node*>> absent;

template <class T, class Hold>
std::vector<Hold> HoldAll(const Node& thing) {
  std::vector<Hold> held;
  for (T* part : thing.AllBelow<T>()) held.emplace_back(*part);
  return held;
}

}  // namespace

Absence::Absence(Node& thing) : thing_(thing), key_(&thing) {
  absent->insert(key_);
  TakeIn();
}

Absence::~Absence() {
  absent->erase(absent->find(key_));
  if (thing_ && !absent->contains(key_)) ShowMerged(true);
}

// Shows or hides the merged mesh that is drawn in place of the parts.
void Absence::ShowMerged(bool shown) const {
  for (auto* merged : thing_->AllBelow<QUELT::GlbTools::QueltPartMerge>()) merged->SetEnabled(shown);
}

// The new holds begin before the old ones end, so that nothing shows between them.
void Absence::TakeIn() {
  if (!thing_) return;
  ShowMerged(false);
  renderers_ = HoldAll<Renderer, Renderer::Hide>(*thing_);
  colliders_ = HoldAll<Collider, Off<Collider>>(*thing_);
  bodies_ = HoldAll<Body, Off<Body>>(*thing_);
}

bool Absence::Of(const Node& node) {
  if (absent->empty()) return false;
  for (const Node* at = &node; at; at = at->parent()) {
    if (absent->contains(at)) return true;
  }
  return false;
}
