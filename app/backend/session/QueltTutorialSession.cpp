/*
 * Builds the tour room from contents stored with the program and follows whether the tour is on.
 * Begin() marks it active and sets the hook that ends it once the home or login scene loads.
 * LocalScene() shapes the stored contents like a reply of the backend and puts in names from
 * QueltLoc.
 */
#include "app/backend/session/QueltTutorialSession.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "base/Log.h"
#include "base/data/Assets.h"
#include "engine/scene/Scene.h"

using Quelt::UI::QueltLoc;

namespace Quelt::Tutorial {

namespace {

PerRun<bool> hooked{false};

void OnLoaded(Scene& scene, SceneMode) {
  if (scene.name == "HomeScene" || scene.name == "LoginScene") QueltTutorialSession::End();
}

// The result has data in every case, on which LocalScene() relies when it dereferences it. A
// missing file gives an empty scene without a log entry; an unreadable one is logged first.
TPTemplate Stored() {
  const std::optional<std::string> text = Assets::Read(std::string(QueltTutorialSession::ContentPath) + ".json");
  TPTemplate empty;
  empty.data.emplace();
  if (!text) return empty;
  Reading<TPTemplate> read = Record::Read<TPTemplate>(*text);
  if (!read) Log::Error("[QueltTutorialSession] The tour room's contents could not be read: " + read.why);
  return read && read->data ? std::move(*read) : empty;
}

}  // namespace

bool QueltTutorialSession::InTourRoom() {
  // The tour may be active while another scene is open, or none, so the number is compared too.
  return *Active && TPSaver::Instance && TPSaver::Instance->sceneID == SceneId;
}

void QueltTutorialSession::Begin() {
  Active = true;
  Hook();
}

void QueltTutorialSession::Hook() {
  // Only the first call listens; otherwise each further Begin() would add another listener.
  if (!std::exchange(hooked.Get(), true)) Scenes::loaded().Listen(Action<Scene&, SceneMode>(&OnLoaded));
}

TPTemplate QueltTutorialSession::LocalScene() {
  TPTemplate scene = Stored();
  // Set whatever was stored, so that Good() holds even for an empty room.
  scene.success = true;
  TP& data = *scene.data;
  data.Id = data.idTp = std::to_string(SceneId);
  data.Titre = QueltLoc::Get("tutorial.ui.spaceName");
  data.OwnerId = "";
  // Replaces whatever place the file names; position and rotation stay null.
  data.environnementUnity = {.identifier = std::string(IslandScene), .scaleX = "1", .scaleY = "1", .scaleZ = "1"};
  for (TPDocument& document : data.Documents) {
    const std::string key = PieceNameKey(document.Description.value_or(""));
    // Documents that are no known piece keep the title from the file.
    if (!key.empty()) document.Titre = QueltLoc::Get(key);
  }
  return scene;
}

std::string QueltTutorialSession::PieceNameKey(std::string_view description) {
  constexpr std::pair<std::string_view, std::string_view> Names[] = {{"TUT_Lantern", "tutorial.ui.lantern"},
                                                                     {"TUT_Switch", "tutorial.ui.switch"},
                                                                     {"TUT_LampPost", "tutorial.ui.lamp"},
                                                                     {"TUT_Armchair", "tutorial.ui.armchair"}};
  // Compares the end, and with case: "x/TUT_Switch" gives tutorial.ui.switch, "TUT_Switch2" gives
  // nothing.
  for (const auto& [ending, key] : Names) {
    if (description.ends_with(ending)) return std::string(key);
  }
  return {};
}

std::vector<std::string> QueltTutorialSession::AddressableKeys() {
  std::vector<std::string> keys{std::string(IslandScene)};
  for (const std::string_view piece : PieceKeys) keys.push_back(std::string(piece) + ".prefab");
  return keys;
}

void QueltTutorialSession::SayNothingSaved() { Quelt::UI::QueltToasts::ShowKey("tutorial.ui.noSave"); }

}  // namespace Quelt::Tutorial
