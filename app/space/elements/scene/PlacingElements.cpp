// Who puts the saved elements into the room, and what the room remembers of it.
#include "app/interface/cover/QueltEntryClock.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/space/elements/ElementTemplates.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/scene/SavedElements.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/elements/scene/SceneMakers.h"
#include "base/Log.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

// ---- whose turn it is

// The deciding device places the level if nobody has done so to its end. Called whenever that may have changed.
void SceneMaker::PlaceIfOurs() {
  if (!IsAPIDataReady || placing_ || !Multiplayer::Client().IsMaster() || PlacedCount()) return;
  if (isMasterAtStart && !std::exchange(hasBegun_, true))
    spawnTPModels(false).Forget();
  else
    PlaceWhatTheHostLeft().Forget();
}

Task<> SceneMaker::PlaceWhatTheHostLeft() {
  Placing placing(*this);
  co_await RealSeconds(2);
  if (Ended() || !Multiplayer::Client().IsMaster()) co_return;
  Log::Info("[SceneMaker] The host left before placing the whole scene; placing what is missing.");
  co_await spawnTPModels(true);
}

// ---- placing

Task<> SceneMaker::spawnTPModels(bool missingOnly) {
  constexpr double MostOfAFrame = 0.008;
  Own<JoinedRoom> room(Multiplayer::Client().room());
  std::shared_ptr<const TP> level = myTP;
  std::vector<const IQueltRecord*> rows = this->rows();
  if (!level || !BundleSpawner::Instance.Get()) co_return;
  {
    Placing placing(*this);
    placedIt_ = false;
    // Elements that others have placed may still be on their way to this device.
    co_await BundleSpawner::Instance->HearAll();
    if (room != Multiplayer::Client().room())
      rows.clear();
    else
      co_await SpawnEnvironmentIfMissing(level->environnementUnity);
    double begun = Clock::SinceStart();
    for (const IQueltRecord* row : rows) {
      if (Ended() || room != Multiplayer::Client().room()) break;
      const std::string& id = *row->randomNumber;
      if (RuntimeMadeObject::WithId(id) || (missingOnly && QueltRemovedObjects::IsGone(id))) continue;
      if (!beingPlaced_.insert(id).second) continue;
      // The row lives in the level, which stays as long as anybody uses it.
      co_await TrySpawn(std::shared_ptr<const IQueltRecord>(level, row));
      beingPlaced_.erase(id);
      if (Clock::SinceStart() - begun < MostOfAFrame) continue;
      co_await NextFrame();
      begun = Clock::SinceStart();
    }
    placedIt_ = room == Multiplayer::Client().room();
  }
  if (!placedIt_ && !Ended()) PlaceIfOurs();
}

// An error in one element is no reason to leave out the others.
Task<> SceneMaker::TrySpawn(std::shared_ptr<const IQueltRecord> record) {
  try {
    co_await SpawnSavedElement(std::move(record), true);
  } catch (...) {
    LogEscaped("Placing an element", std::current_exception());
  }
}

Task<Ref<Node>> SceneMaker::SpawnSavedElement(std::shared_ptr<const IQueltRecord> record, bool isLoadedFromApi,
                                              bool byPlay) {
  SavedElement saved = SavedElement::Of(*record);
  BundleSpawner* spawner = BundleSpawner::Instance.Get();
  if (saved.prefab.empty() || !spawner) co_return nullptr;
  RoomList data{record->gravity,
                false,
                !record->isMeshCollider,
                record->isTrigger,
                false,
                true,
                isLoadedFromApi ? record->randomNumber.value_or("") : std::string()};
  Ref<Node> made = co_await spawner->SpawnObject(saved.prefab, SavedElement::RoomPosition(*record),
                                                 SavedElement::Rotation(*record), std::move(data), saved.extension);
  if (!made) {
    Log::Warning("[SceneMaker] Skipping a saved object whose prefab no longer exists: '" + saved.prefab + "'.");
    co_return nullptr;
  }
  made->SetLocalScale(SavedElement::Scale(*record));
  NetView* view = made->Get<NetView>();
  if (isLoadedFromApi || !view) co_return made;
  // The room lets play make new things only of files that it knows, and it knows its own by no address.
  const auto told = [&](std::string text) { return byPlay ? SavedElement::ToRoom(std::move(text)) : text; };
  view->view().Call(
      CallTo::EveryoneInOrderKept, byPlay ? "play:RPC_Photon_Props_and_spawn" : "RPC_Photon_Props_and_spawn",
      saved.name.empty() ? node().name : saved.name, told(saved.link), saved.kind, told(SavedElement::Write(*record)));
  view->view().Call(CallTo::EveryoneInOrderKept, "SetSpawnedFromApi", true);
  co_return made;
}

Task<Ref<RuntimeMadeObject>> SceneMaker::PlaceNew(std::shared_ptr<IQueltRecord> record) {
  if (!SceneMakers::MayPlace()) co_return nullptr;
  record->SetRecordProps(ElementTemplates::NewProperties(SavedElement::Of(*record).prefab, record->RecordProps()));
  Ref<Node> made = co_await SpawnSavedElement(record, false);
  auto* element = made ? made->Get<RuntimeMadeObject>() : nullptr;
  if (!element) co_return nullptr;
  // Its record comes back from the room. Whoever asks before that finds it too.
  element->objectApiID = record->randomNumber.value_or("");
  if (!element->objectData) element->objectData = record;
  RuntimeMadeObject::Placed.Get()(*element);
  co_return Ref<RuntimeMadeObject>(element);
}

// ---- the place in which it plays

Task<> SceneMaker::SpawnEnvironmentIfMissing(EnvironementTransform wanted) {
  constexpr size_t Ending = 36;  // behind the key, in the path of what was made of it
  const std::string key = wanted.identifier.value_or("");
  auto isOfIt = [&](BundleObjectTag* tag) {
    return tag->contentPath.size() == key.size() + Ending && tag->contentPath.starts_with(key);
  };
  BundleSpawner* spawner = BundleSpawner::Instance.Get();
  if (key.empty() || !spawner || std::ranges::any_of(BundleObjectTag::All(), isOfIt)) co_return;
  auto number = [](const std::optional<std::string>& text) { return SavedElement::toFloat(text); };
  Quaternion rotation =
      Quaternion::Euler({number(wanted.rotationX), number(wanted.rotationY), number(wanted.rotationZ)});
  RoomList data{false, true, false, false, true};
  Ref<Node> made = co_await spawner->SpawnObject(
      key, {number(wanted.positionX), number(wanted.positionY), number(wanted.positionZ)}, rotation, std::move(data));
  QueltEntryClock::Note("room environment " + key + (made ? " placed" : " failed to load"));
  if (!made) co_return Log::Error("[SceneMaker] SpawnObject returned null for '" + key + "'; skipping this object.");
  TPDocument record;
  record.isUnityEnvironement = true;
  record.Description = record.Titre = key;
  record.Type = "UnityObject";
  record.Added = "1";
  record.randomNumber = IQueltRecord::NewRandomNumber();
  record.PositionX = wanted.positionX;
  record.PositionY = wanted.positionY;
  record.PositionZ = wanted.positionZ;
  record.RotationX = wanted.rotationX;
  record.RotationY = wanted.rotationY;
  record.RotationZ = wanted.rotationZ;
  record.ScaleX = wanted.scaleX;
  record.ScaleY = wanted.scaleY;
  record.ScaleZ = wanted.scaleZ;
  record.gravity = record.isTrigger = false;
  RoomView& view = made->Get<NetView>()->view();
  // The master's device places it, even if its person may only play.
  view.Call(CallTo::EveryoneInOrderKept, "play:RPC_Photon_Props_and_spawn", key, std::string(),
            std::string("UnityObject"), Record::Write(record));
}

// ---- what the room remembers

std::optional<int> SceneMaker::PlacedCount() {
  JoinedRoom* room = Multiplayer::Client().room();
  const int32_t* count = room ? room->properties.Get<int32_t>(PlacedCountKey) : nullptr;
  return count ? std::optional(*count) : std::nullopt;
}

// The count says that everything was placed: it is only told by who has seen all of it.
void SceneMaker::PublishPlacedCount() {
  if (!IsSceneFullyLoaded || placing_ || Clock::RealTime() < nextPlacedCheck || !Multiplayer::Client().IsMaster())
    return;
  nextPlacedCheck = Clock::RealTime() + 1;
  if (!myTP && listedObjects != 0) return;
  auto count = static_cast<int32_t>(RuntimeMadeObject::All->size());
  if (PlacedCount() != count) Multiplayer::Client().SetRoomProperties({{PlacedCountKey, count}});
}
