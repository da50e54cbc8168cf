/*
 * Answers for what is built into the program by asking templates, scenes and resources in turn,
 * and keeps the labels that are given to keys.
 */
#include "engine/bundles/LocalCatalogue.h"

#include <map>

#include "base/PerRun.h"
#include "engine/bundles/Resources.h"
#include "engine/scene/Scene.h"

namespace {
PerRun<std::map<std::string, std::vector<std::string>, std::less<>>> labels;
}

void LocalCatalogue::Label(std::string label, std::string key) {
  // The first key of a label makes its list; keys stay in the order they were added.
  labels.Get()[std::move(label)].push_back(std::move(key));
}

bool LocalCatalogue::Has(std::string_view key) const {
  return Templates::Has(key) || Scenes::Has(key) || Resources::Has(key);
}

std::vector<std::string> LocalCatalogue::Labelled(std::string_view label) const {
  auto found = labels->find(label);
  return found == labels->end() ? std::vector<std::string>() : found->second;
}

Task<> LocalCatalogue::Download(Bundle, Action<int64_t>, Cancel) { co_return; }

Task<Own<Object>> LocalCatalogue::Load(std::string key, const std::type_info* type) {
  // Only Node itself is looked for among the templates; another type goes to the resources.
  if (*type != typeid(Node)) co_return co_await Resources::Fetch(std::move(key), type);
  co_return Own<Object>(const_cast<Node*>(Templates::Find(key)));
}
