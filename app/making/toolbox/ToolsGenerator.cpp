/*
 * Holds the list of what can be placed, and clears what was placed. At the start the default
 * objects come first, then the spawn point, then the tiles of features. What the scene maker finds
 * later joins through GenerateUI, and TakeFeatures matches the list anew when features or the
 * language change.
 */
#include "app/making/toolbox/ToolsGenerator.h"

#include "app/backend/client/ApiConnection.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/toolbox/QueltSpawnDock.h"
#include "app/making/toolbox/ToolboxTiles.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Text.h"
#include "engine/scene/Waits.h"

using Quelt::UI::QueltLoc;

void ToolsGenerator::OnCreate() {
  if (!Instance.Get()) Instance = this;
}

void ToolsGenerator::OnStart() {
  InitDefaultModels();
  ToolboxTiles::Changed->Listen(this, &ToolsGenerator::TakeFeatures);
  QueltLoc::Changed().Listen(this, &ToolsGenerator::TakeFeatures);
  QueltEditPresenter::Ensure().Session().EditingChanged.Listen(this, [](bool editing) {
    if (editing) QueltSpawnDock::Make();
  });
  if (SceneMaker* maker = SceneMaker::Instance.Get()) maker->ToolFound.Listen(this, &ToolsGenerator::GenerateUI);
}

// ---- what can be placed

// A file that is used in several places has one tile.
void ToolsGenerator::GenerateUI(const ToolBoxBTN& tile) {
  // An empty link says nothing about sameness, so tiles without a file are added without being
  // compared.
  if (!tile.link.empty() && std::ranges::any_of(ObjectsInSpawnlist, [&](const ToolBoxBTN& known) {
        return known.objtype == tile.objtype && known.link == tile.link;
      }))
    return;
  ObjectsInSpawnlist.push_back(tile);
  TilesChanged();
}

std::string ToolsGenerator::LinkOf(const defaultObj& object) {
  auto* backend = ApiConnection::Instance.Get();
  // Without a connection the link is empty as well; the shapes are then listed without file and
  // picture.
  return object.uniqueId.empty() || !backend ? "" : backend->Domain + object.uniqueId;
}

void ToolsGenerator::InitDefaultModels() {
  int index = 0;
  for (const defaultObj& object : defaultObjects) {
    const std::string link = LinkOf(object);
    const std::string picture = link.empty() ? "" : Text::Replace(link, ".glb", ".png");
    // The index counts places in defaultObjects, so Cube is 0 and Text is 4. Since rooms know
    // these things by that number, a new one belongs at the end.
    GenerateUI(
        {.objtype = object.type, .name = object.name, .link = link, .imageLink = picture, .builtinIndex = index++});
  }
  GenerateUI({.objtype = ToolBoxBTN::myspawnpoint, .name = QueltLoc::Get("objects.type.spawnpoint")});
  TakeFeatures();
}

void ToolsGenerator::TakeFeatures() {
  const std::vector<ToolBoxBTN> now = ToolboxTiles::All();
  const auto isIn = [](const std::vector<ToolBoxBTN>& all, const ToolBoxBTN& tile) {
    return std::ranges::find(all, tile.feature, &ToolBoxBTN::feature) != all.end();
  };
  for (ToolBoxBTN& known : ObjectsInSpawnlist) {  // renamed, or in another language
    const auto same = std::ranges::find(now, known.feature, &ToolBoxBTN::feature);
    if (same != now.end()) known.name = same->name;
  }
  // A tile without a feature isn't the business of this method and stays. Those that remain keep
  // their places; new ones go to the end.
  std::erase_if(ObjectsInSpawnlist,
                [&](const ToolBoxBTN& known) { return !known.feature.empty() && !isIn(now, known); });
  std::ranges::copy_if(now, std::back_inserter(ObjectsInSpawnlist),
                       [&](const ToolBoxBTN& tile) { return !isIn(ObjectsInSpawnlist, tile); });
  TilesChanged();
}

// ---- clearing

void ToolsGenerator::ClearAllObjects() {
  // A call during a running clearance does nothing, until Clear lowers the flag at its end.
  if (!std::exchange(clearing, true)) Run(Clear());
}

Routine ToolsGenerator::Clear() {
  constexpr size_t AtOnce = 20;
  constexpr float Between = 0.5f;  // seconds
  struct Group {
    Group() { QueltEditRecorder::Instance->BeginGroup(); }
    ~Group() { QueltEditRecorder::Instance->EndGroup(); }
  };
  // Lives as long as the routine, waits included, so the group closes only after the last
  // deletion.
  const Group oneEntry;
  std::vector<Ref<RuntimeMadeObject>> all;
  for (RuntimeMadeObject* element : RuntimeMadeObject::All.Get()) {
    if (!element->env && !element->isSceneEnvironment && !element->beingDeleted) all.emplace_back(element);
  }
  // Elements can go during the waits, so each is looked at again before its turn. With 50 of them
  // it waits before the 21st and the 41st, about one second in all.
  for (size_t done = 0; done < all.size(); ++done) {
    if (done && done % AtOnce == 0) co_await Seconds(Between);
    if (all[done] && !all[done]->beingDeleted) all[done]->OnClickDelete();
  }
  clearing = false;
}
