/*
 * Registers the home scene and connects the home lists with entering, leaving and signing out.
 * When an entry begins, NoteInside stores the space, the scene and the time; leaving removes that
 * note again. When the home scene is loaded, ComeHome follows the way set in ComingHome::to or,
 * failing that, a note that is still fresh. Both are used up by this, so neither can lead there
 * twice.
 */
#include "app/backend/session/PersonMemory.h"
#include "app/backend/session/TPSaver.h"
#include "app/home/entering/QueltEntry.h"
#include "app/home/entering/QueltLoadingHome.h"
#include "app/home/lists/ComingHome.h"
#include "app/home/lists/HomeScene.h"
#include "app/home/lists/HomeUIDisabler.h"
#include "app/home/lists/RoomJoinPhoton.h"
#include "app/home/lists/spaces/TPSLoader.h"
#include "app/home/start/LoginManager.h"
#include "app/network/VirtualWorldManager.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "base/words/Dates.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

namespace {

// Makes everything clickable again after an entry that stays at home: the menus, the rows of both
// lists, and the click state of each entrance.
void ChooseAgain() {
  if (HomeUIDisabler* menus = HomeUIDisabler::Instance.Get()) {
    menus->enableMenus();
    for (TPSLoader* list : {menus->learningModetpsloader.Get(), menus->trainingModetpsloader.Get()}) {
      if (list) list->EnabledAllBtns(true);
    }
  }
  // Counts down and tests before it lowers: three rows are visited as 2, 1, 0, and an empty list
  // is not entered at all.
  for (size_t i = RoomJoinPhoton::All->size(); i-- > 0;) (*RoomJoinPhoton::All)[i]->ResetJoin();
}

// The space and scene in which somebody is, and since when. Whose program ends there without a word finds home as if
// they had just come back.
constexpr const char* InsideKey = "quelt.inside";

void NoteInside() {
  const TPSaver* chosen = TPSaver::Instance.Get();
  // Both ids must be above zero. Otherwise an older note is removed too, so that it cannot lead to
  // a place visited earlier.
  if (!chosen || chosen->sceneID <= 0 || chosen->tpId <= 0) return PersonMemory::Remove(InsideKey);
  // Written as space, scene and seconds, for example "12 345 1700000000". ComeHome reads the parts
  // by these positions.
  PersonMemory::SetText(InsideKey, Text::Join({std::to_string(chosen->tpId), std::to_string(chosen->sceneID),
                                               std::to_string(Dates::WholeSeconds(Dates::Now()))},
                                              " "));
}

void ComeHome() {
  constexpr int64_t Today = 4 * 3600;  // seconds
  const std::vector<std::string> inside = Text::Split(PersonMemory::Text(InsideKey), " ");
  // Removed before anything is decided, so a note is tried once even if it turns out to be of no
  // use.
  PersonMemory::Remove(InsideKey);
  // The action is taken out before it runs, so the next time home is loaded it is empty again.
  if (*ComingHome::to) return std::exchange(*ComingHome::to, {})();
  const auto number = [&](size_t place) { return Numbers::ParseLong(inside[place]).value_or(0); };
  // The size is checked first, as number() reaches into the list. A time that cannot be read
  // counts as 0 and is therefore far too old. With a limit of 14,400 seconds, a note of exactly
  // that age still counts and one of 14,401 does not.
  if (inside.size() != 3 || Dates::WholeSeconds(Dates::Now()) - number(2) > Today || !TPSLoader::Instance) return;
  // The scene is named before the space is opened; OpenTp itself is given only the space.
  ComingHome::left = static_cast<int>(number(1));
  TPSLoader::Instance->OpenTp(inside[0]);
}

void FollowEntries() {
  Scenes::loaded().Listen(Action<Scene&, SceneMode>([](Scene& scene, SceneMode) {
    if (scene.name == "HomeScene") ComeHome();
  }));
  // A way home chosen by one person must not wait for the next one who signs in.
  LogoutManager::SignedOut->Listen(Action<>([] { *ComingHome::to = {}; }));
  VirtualWorldManager::leaving->Listen(Action<>([] { PersonMemory::Remove(InsideKey); }));
  QueltEntry::Began->Listen(Action<>(&NoteInside));
  QueltEntry::Began->Listen(Action<>(&HomeUIDisabler::Lock));
  Quelt::UI::QueltLoadingHome::Stays->Listen(Action<>(&ChooseAgain));
}

}  // namespace

// Both steps run before the first scene, so that FollowEntries already listens when the home scene
// is loaded for the first time.
void StartHomeLists(Start& start) {
  start.BeforeFirstScene([] { Scenes::Add("HomeScene", BuildHomeScene); });
  start.BeforeFirstScene(FollowEntries);
}
