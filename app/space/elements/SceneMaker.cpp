/*
 * Takes the saved level, works out which rows are to be placed and starts the placing. UseSaved
 * drops older copies, stores the level as myTP and has NoteRows index it; UseDetails then raises
 * OnAPIDataReady, on which waiting elements look up their records by id. PlaceIfOurs is called
 * after the first load, and again when the master changes or the room is joined. The pointers in
 * records_ and rows_ lead into myTP, so they have to be rebuilt whenever it is replaced.
 */
#include "app/space/elements/SceneMaker.h"

#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "app/files/downloads/QueltSceneWarmer.h"
#include "app/interface/cover/RoomOpening.h"
#include "app/network/Multiplayer.h"
#include "app/space/elements/ElementKind.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/SavedElements.h"
#include "base/Log.h"
#include "base/Numbers.h"

namespace {

// An element that was saved again may stand in the list several times: its newest row counts, in the place of the
// first.
template <class T>
void KeepNewest(std::vector<T>& rows, const char* sort) {
  // Ids are compared as numbers, because as text "9" would come after "10". A missing or
  // unreadable Id counts as 0.
  auto number = [](const T& row) { return Numbers::ParseLong(row.Id.value_or("")).value_or(0); };
  std::vector<T> kept, nameless;
  std::map<std::string, size_t> places;
  // With rows A (Id 1), B (Id 2) and A (Id 5), the last takes the place of the first: A (5), B (2)
  // are kept and one older copy is counted. On equal Ids the earlier row stays.
  for (T& row : rows) {
    std::string who = row.randomNumber.value_or("");
    if (who.empty()) {
      nameless.push_back(std::move(row));
      continue;
    }
    auto [place, fresh] = places.try_emplace(who, kept.size());
    if (fresh)
      kept.push_back(std::move(row));
    else if (number(row) > number(kept[place->second]))
      kept[place->second] = std::move(row);
  }
  // This has to be counted before the nameless rows join kept, or they would be subtracted twice.
  size_t older = rows.size() - kept.size() - nameless.size();
  if (older)
    Log::Info("[SceneLoad] " + std::to_string(older) + " older copies of " + sort + " rows left out (newest kept)");
  std::ranges::move(nameless, std::back_inserter(kept));
  rows = std::move(kept);
}

// Whoever came first has the first number. A count that is there says the same when numbers begin anew.
bool RoomHasHistory() {
  return Multiplayer::InRoom() && (Multiplayer::Client().me().actor > 1 || SceneMaker::PlacedCount());
}

}  // namespace

void SceneMaker::OnCreate() {
  // The first maker stays the instance for as long as it is set.
  if (!Instance.Get()) Instance = this;
  RoomOpening::Begin();
  checkTpOwner(nullptr);  // until the record says whose scene it is
  QueltRemovedObjects::NextVisit();
  RoomClient& client = Multiplayer::Client();
  // Settled once, on creation: somebody who becomes master later, or who is master of a room that
  // has a history, doesn't count as such.
  isMasterAtStart = client.IsMaster() && !RoomHasHistory();
  client.MasterChanged.Listen(this, [this](RoomPlayer*) { PlaceIfOurs(); });
  client.RoomJoined.Listen(this, &SceneMaker::PlaceIfOurs);  // back after a dropped line
}

void SceneMaker::OnDestroy() { QueltRemovedObjects::NextVisit(); }

void SceneMaker::OnStart() {
  TPSaver* chosen = TPSaver::Instance.Get();
  if (chosen && chosen->sceneID > 0) Run(getSceneData(chosen->sceneID));
  Run(WatchQueue());
  Run(OpenRoom());
}

void SceneMaker::OnFrame() { PublishPlacedCount(); }

void SceneMaker::BuildParents() {
  for (auto [parent, name] : {std::pair(&contentParent, "Content"),
                              {&lightParent, "Lights"},
                              {&cameraParent, "Cameras"},
                              {&documentParent, "Documents"},
                              {&textParent, "Texts"},
                              {&charachterParent, "Characters"},
                              {&environementParent, "Environment"},
                              {&InvisibleParent, "Hidden"}}) {
    *parent = AllObjectsParent->AddChild(name);
  }
}

Node* SceneMaker::ParentFor(std::string_view kind) const {
  auto parent = ElementKind::Named(kind).parent;
  // The kind names a member of this class, not a node, so the parent is read at the time of the
  // call. Null means that the kind has none, and Arrive then leaves the node where it is.
  return parent ? (this->*parent).Get() : nullptr;
}

// ---- the level

void SceneMaker::KeepNewestCopies(TP& level) {
  // Documents and surroundings aren't thinned out here; they are only set active below.
  KeepNewest(level.Textes, "TPTexte");
  KeepNewest(level.Lumieres, "Lumiere");
  KeepNewest(level.Cameras, "TPCamera");
  KeepNewest(level.Characters, "TPCharacter");
  // Whatever an older record says, all of it is placed active.
  auto activate = [](auto& rows) {
    for (auto& row : rows) row.isActive = true;
  };
  activate(level.Textes);
  activate(level.Lumieres);
  activate(level.Cameras);
  activate(level.Characters);
  activate(level.Documents);
  activate(level.ElementsEnvironnement);
}

Task<Reading<TP>> SceneMaker::GetSceneDetailsComplete(int scene) {
  if (scene <= 0) co_return Reading<TP>::Failed("No saved scene");
  // A level that was fetched ahead is moved out and used, which saves a second fetch.
  if (std::optional<TP> handed = QueltSceneWarmer::TakeHandOff(scene)) co_return std::move(*handed);
  co_return co_await QueltSceneWarmer::Fetch(scene);
}

void SceneMaker::UseSaved(TP details) {
  KeepNewestCopies(details);
  // The rows must be in their final place before NoteRows takes pointers to them, and const keeps
  // the lists from growing or moving afterwards.
  myTP = std::make_shared<const TP>(std::move(details));
  NoteRows();
}

void SceneMaker::UseDetails(TP details) {
  UseSaved(std::move(details));
  // The flag is raised before the event, so that an element which asks during it finds the data
  // ready. The old value tells a repeated load from the first.
  const bool again = std::exchange(IsAPIDataReady, true);
  OnAPIDataReady();
  listedObjects = static_cast<int>(
      std::ranges::count_if(rows_, [](const IQueltRecord* row) { return SavedElement::Of(*row).IsQueued(); }));
  if (isMasterAtStart) totalObjectsToLoad = listedObjects;
  UserData* user = UserData::Instance.Get();
  if (!again)
    PlaceIfOurs();
  else if (Multiplayer::Client().IsMaster() || (user && user->isCurrentSceneOwner))
    spawnTPModels(false).Forget();
}

void SceneMaker::UseNoDetails() {
  listedObjects = 0;
  placedIt_ = isMasterAtStart || !Multiplayer::InRoom();
}

bool SceneMaker::ExpectsSurroundings() const {
  // Until the level is here listedObjects has to answer, with 0 for nothing to come; after that
  // the level's own identifier does.
  bool none = IsAPIDataReady ? myTP->environnementUnity.identifier.value_or("").empty() : listedObjects == 0;
  return !none && !finishedLoading;
}

void SceneMaker::NoteRows() {
  records_.clear();
  rows_.clear();
  // The first row with an id keeps it, so the order of the calls below matters: a document wins
  // over a text with the same id. Rows that won't be placed are noted too and can still be found.
  auto note = [this](const auto& list) {
    for (const auto& row : list) {
      if (!row.randomNumber.value_or("").empty()) records_.try_emplace(*row.randomNumber, &row);
    }
  };
  note(myTP->Documents);
  note(myTP->Cameras);
  note(myTP->Textes);
  note(myTP->Lumieres);
  note(myTP->Characters);
  note(myTP->ElementsEnvironnement);
  // Of two with one id everybody would find the first.
  auto place = [this](const auto& list) {
    for (const auto& row : list) {
      // Only some row types have an Added field; those are placed just when it says "1".
      if constexpr (requires { row.Added; }) {
        if (row.Added != "1") continue;
      }
      // Compares addresses: of two rows with one id the lookup returns the first, so the second is
      // left out. A row without an id isn't found at all and is left out as well.
      if (FindObjectDataByApiID(row.randomNumber.value_or("")) == &row)
        rows_.push_back(&row);
      else
        Log::Warning("[SceneMaker] '" + SavedElement::Of(row).name + "' has no id of its own and is not placed.");
    }
  };
  place(myTP->Cameras);
  place(myTP->Textes);
  place(myTP->Lumieres);
  place(myTP->Documents);
  place(myTP->Characters);
  place(myTP->ElementsEnvironnement);
}

// The pointer leads into myTP and holds only until the next UseSaved, so whoever keeps the record
// has to copy it.
const IQueltRecord* SceneMaker::FindObjectDataByApiID(const std::string& id) const {
  auto found = records_.find(id);
  return found == records_.end() ? nullptr : found->second;
}
