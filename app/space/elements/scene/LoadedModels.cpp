/*
 * Keeps the loaded models in two places: a list of all of them, and an index by link for those
 * that have one. Adding and deleting change both together, and a link whose last model goes leaves
 * the index, so a link that is found has at least one model.
 */
#include "app/space/elements/scene/LoadedModels.h"

#include <algorithm>

#include "app/space/elements/RuntimeMadeObject.h"

void LoadedModels::AddSpawnedObject(const Own<SpawnedObject>& model) {
  if (!model) return;
  my3DModels.push_back(model);
  if (!model->link.empty()) modelsByLink_[model->link].push_back(model);
}

SpawnedObject* LoadedModels::findObjectByLink(std::string_view link) const {
  auto found = modelsByLink_.find(link);
  // front() needs no check, as no empty list stays in the index.
  return found == modelsByLink_.end() ? nullptr : found->second.front().Get();
}

std::vector<Own<SpawnedObject>> LoadedModels::findObjectsByLink(std::string_view link) const {
  auto found = modelsByLink_.find(link);
  return found == modelsByLink_.end() ? std::vector<Own<SpawnedObject>>() : found->second;
}

bool LoadedModels::DeleteObjectByLinkAndModel(std::string_view link, const RuntimeMadeObject& element) {
  auto found = modelsByLink_.find(link);
  if (found == modelsByLink_.end()) return false;
  auto& models = found->second;
  auto model =
      std::find_if(models.begin(), models.end(), [&](const auto& one) { return one->runtimemade == &element; });
  if (model == models.end()) return false;
  // The list goes first, because the iterator into the index still names the model; the next erase
  // makes it invalid.
  my3DModels.erase(std::find(my3DModels.begin(), my3DModels.end(), *model));
  models.erase(model);
  if (models.empty()) modelsByLink_.erase(found);
  return true;
}

// Without a point rfind gives npos, and adding 1 wraps to 0, so the whole text comes back: "a.glb"
// gives "glb", "house" gives "house".
std::string LoadedModels::getFileFormat(std::string_view link) { return std::string(link.substr(link.rfind('.') + 1)); }
