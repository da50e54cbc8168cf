/*
 * Maps the id of a list's content to the source that feeds it; a later registration for the same
 * content replaces the earlier one.
 */
#include "app/interface/widgets/lists/QueltListSources.h"

#include <unordered_map>

#include "base/PerRun.h"

namespace Quelt::UI {

namespace {

struct Entry {
  Ref<Component> component;
  // A plain pointer, to be used only while component, which refers to the same object, still
  // holds.
  IQueltListSource* source = nullptr;
};
PerRun<std::unordered_map<uint32_t, Entry>> sources;  // by the content's id

}  // namespace

void QueltListSources::Keep(const Node& content, Component* component, IQueltListSource* source) {
  (*sources)[content.id()] = {Ref<Component>(component), source};
}

// Leaves the entry alone if another source has taken the content over since.
void QueltListSources::Unregister(const Node* content, const IQueltListSource* source) {
  auto found = content ? sources->find(content->id()) : sources->end();
  if (found != sources->end() && found->second.source == source) sources->erase(found);
}

IQueltListSource* QueltListSources::For(const Node* content) {
  auto found = content ? sources->find(content->id()) : sources->end();
  if (found == sources->end()) return nullptr;
  if (found->second.component) return found->second.source;
  sources->erase(found);
  return nullptr;
}

}  // namespace Quelt::UI
