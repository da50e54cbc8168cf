/*
 * Makes objects from templates, shares them with the room through events, and brings both sides
 * together again after a dropped line. SpawnObject loads a copy, numbers its views, announces it
 * and wakes it; on other devices OnEvent passes the announcement to LoadAsyncObject, which does
 * the same with the numbers it was sent. The room keeps each announcement for latecomers until
 * DeleteObject has it forgotten. After a rejoin, BeginReplayWindow notes which views still stand,
 * LoadAsyncObject marks those told again, and EndReplayWindow settles the difference. The end of
 * the replay is known by a question this device sends to itself through the room.
 */
#include "app/network/BundleSpawner.h"

#include "app/files/downloads/BundleLoader.h"
#include "app/network/Multiplayer.h"
#include "app/network/VirtualWorldManager.h"
#include "base/Log.h"
#include "base/Random.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace {

constexpr const char* Name = "[BundleSpawner] ";
// The log's words about a missing object, for people who ask where it is.
std::string Missing(const char* operation, const std::string& what) {
  return std::string("[QUEUE-DIAG] BundleSpawner.") + operation + ": " + what;
}
// Plain pointers, valid because each tag enters itself in OnCreate and leaves in OnDestroy.
PerRun<std::vector<BundleObjectTag*>> tags;

// A table comes from another device and may lack a key; then the result is `otherwise`, by default
// 0, false or empty.
template <class T>
T Entry(const RoomTable& table, const char* key, T otherwise = {}) {
  const T* value = table.Get<T>(key);
  return value ? *value : otherwise;
}
bool Contains(const std::vector<int32_t>& ids, int32_t id) { return std::ranges::find(ids, id) != ids.end(); }
// Somebody else has deleted it. It still stands.
void TellGoing(NetView& object, RoomPlayer* by, bool byPlay) {
  const std::string call = std::string(byPlay ? Calls::ByPlay : "") + "RPC_Deleted";
  object.view().calls.Run(call, {}, {.sender = by, .view = &object.view()});
}

}  // namespace

// ---- what an object was made of

void BundleObjectTag::OnCreate() { tags->push_back(this); }
void BundleObjectTag::OnDestroy() {
  std::erase(tags.Get(), this);
  handle = nullptr;
}
// Gives a copy, so that EndReplayWindow can destroy objects while going through it, although
// OnDestroy changes the list itself.
std::vector<BundleObjectTag*> BundleObjectTag::All() { return tags; }

// Lets go of the content only: the objects stay, and their tags stay in the list.
void BundleSpawner::ClearAll() {
  for (BundleObjectTag* tag : tags.Get()) tag->handle = nullptr;
}

void BundleSpawner::OnCreate() {
  if (!Instance.Get()) Instance = this;
}

void BundleSpawner::OnEnable() {
  if (!Instance.Get()) Instance = this;
  Multiplayer::Client().Happened.Listen(this, &BundleSpawner::OnEvent);
}

void BundleSpawner::OnDisable() {
  // The filter in the client holds `this`, so it must not stay behind. Ended with false, the
  // window neither deletes nor announces objects.
  if (replayWindowOpen) EndReplayWindow(false);
  Multiplayer::Client().Happened.Stop(this);
}

// ---- making

Task<Ref<Node>> BundleSpawner::Instantiate(std::string key, Vector3 position, Quaternion rotation, bool extension) {
  // The key without its ending is what others are told, together with `extension`; each device
  // adds ".prefab" itself.
  std::string plain = key;
  if (extension) key += ".prefab";
  Own<Content> content =
      Contents::Load<Node>(Contents::Has(key) ? key : plain);  // those that come with the program have no ending
  co_await content->task();
  Node* made = content->Get<Node>();
  // The spawner may have ended during the wait. That returns nothing too, but only a template that
  // failed is logged as an error.
  if (!made || Ended()) {
    const std::string why = content->problem.empty() ? "it is no template" : content->problem;
    if (!made)
      Log::Error(Missing("Instantiate", "'" + key + "' could not be loaded, so there is nothing to spawn: " + why));
    co_return nullptr;
  }
  // The copy stays asleep until its views have their numbers; Wake then switches it on.
  Node& copy = made->CopyHidden();
  copy.SetLocalPose(position, rotation, copy.localScale());
  BundleObjectTag& tag = copy.Add<BundleObjectTag>();
  tag.contentPath = key + Secure::Id();
  tag.key = plain;
  tag.extension = extension;
  tag.handle = content;
  co_return Ref<Node>(copy);
}

Task<Ref<Node>> BundleSpawner::SpawnObject(std::string key, Vector3 position, Quaternion rotation, RoomList data,
                                           bool extension) {
  RoomClient& client = Multiplayer::Client();
  // If the line has dropped, wait for it: others would never hear of an object that only this device knows.
  while (!Ended() && !client.room() && VirtualWorldManager::DropWillRejoin()) co_await NextFrame();
  if (Ended()) co_return nullptr;
  // Held during the load, so that it can still be compared, and its name read, if the client has
  // left it by then.
  Own<JoinedRoom> room(client.room());
  Ref<Node> object = co_await Instantiate(key, position, rotation, extension);
  if (!object) {
    if (!Ended()) Log::Error(Missing("SpawnObject", "'" + key + "' is not here, so the caller gets nothing."));
    co_return nullptr;
  }
  // The line may have dropped meanwhile. It belongs into the room all the same, which is the same one by its name.
  while (!Ended() && room && !client.room() && VirtualWorldManager::DropWillRejoin()) co_await NextFrame();
  // Looked at again because the object may have been destroyed during the second wait.
  if (Ended() || !object) co_return nullptr;
  // A rejoin brings a new JoinedRoom with the same name, which counts as the same room. Without a
  // room both before and after, the object goes on to exist on this device only; if a room was
  // entered in between, it is dropped.
  if (room != client.room() && !(room && client.room() && room->name == client.room()->name)) {
    Log::Info(std::string(Name) + "'" + key + "' finished loading after its room was left; dropped.");
    Destroy(*object);
    co_return nullptr;
  }
  NetView* root = object->Get<NetView>();
  if (!root || !client.room()) {
    Log::Warning(
        Missing("SpawnObject", "'" + key + "' is spawned without the network and will exist on this device only."));
    // Only switched on: without Wake, its SpawnHandlers are not told.
    object->SetActive(true);
    co_return object;
  }
  // Set before Announce, which sends it along as "customdata".
  root->view().createdWith = std::move(data);
  root->view().SetId(client.AllocateViewId());
  if (!root->id()) {
    Log::Error(Missing("SpawnObject",
                       "there is no number left for '" + key + "': it is destroyed, and the caller gets nothing."));
    Destroy(*object);
    co_return nullptr;
  }
  for (NetView* view : object->AllBelow<NetView>()) {
    if (view != root) view->view().SetId(client.AllocateViewId());
  }
  // Comes before Wake, so that whatever the handlers send in OnSpawned follows the event that
  // makes the object for the others.
  Announce(*object->Get<BundleObjectTag>());
  Wake(*root, {});
  co_return object;
}

// For all who are there and who come later.
void BundleSpawner::Announce(const BundleObjectTag& tag) {
  Node& object = tag.node();
  NetView& root = *object.Get<NetView>();
  RoomTable table{
      {"prefabname", tag.key},     {"position", object.position()},        {"rotation", object.rotation()},
      {"photonviewid", root.id()}, {"userPrefabExtension", tag.extension}, {"customdata", root.view().createdWith}};
  Ints children;
  for (NetView* view : object.AllBelow<NetView>()) {
    // The root's number travels under its own key, so the list holds only the views below it, in
    // the order in which PutChildsIds deals them out.
    if (view != &root && view->id()) children.push_back(view->id());
  }
  if (!children.empty()) table["childsIds"] = std::move(children);
  // This device has the object already, so it goes to the others. The room keeps the event for
  // latecomers until ForgetSpawn.
  Multiplayer::Client().Raise(ManualInstantiationCodePhoton, std::move(table), RoomClient::To::Others,
                              RoomClient::Keep::Yes);
}

void BundleSpawner::Wake(NetView& root, const RoomTable& table) {
  // Numbers come before the object is switched on, so that no component wakes with a view that
  // lacks its number. SpawnObject passes an empty table, having numbered the views itself.
  if (const Ints* children = table.Get<Ints>("childsIds")) PutChildsIds(root.node(), *children);
  root.node().SetActive(true);
  // Goes through a copy of the list, since a handler may add or remove components.
  for (const Own<Component>& component :
       std::vector(root.node().components().begin(), root.node().components().end())) {
    if (auto* handler = As<SpawnHandler>(*component)) handler->OnSpawned(root);
  }
}

// Numbers are matched by place: with {1003, 1004} the first view below the root gets 1003 and the
// second 1004. Sender and receiver must therefore have the same views in the same order; if the
// counts differ, none is given.
void BundleSpawner::PutChildsIds(Node& object, const Ints& ids) {
  std::vector<NetView*> views = object.AllBelow<NetView>();
  std::erase_if(views, [&](NetView* view) { return &view->node() == &object; });
  if (views.size() != ids.size()) return;
  for (size_t i = 0; i < ids.size(); ++i) views[i]->view().SetId(ids[i]);
}

void BundleSpawner::DeleteObject(Node& object, bool byPlay) {
  NetView* root = object.Get<NetView>();
  RoomClient& client = Multiplayer::Client();
  // In a room only one's own objects can be deleted. Without a room any can, and deleted_
  // remembers it until the room can be told.
  if (!root || (client.room() && !root->IsMine())) return;
  // Objects below it are deleted with it, for latecomers too.
  for (NetView* view : object.AllBelow<NetView>()) {
    if (!view->id()) continue;
    // Only what was spawned by itself has an announcement to forget. Other views below it came
    // with their root and lose just their kept calls.
    if (view->node().Get<BundleObjectTag>()) {
      ForgetSpawn(view->id());
      deleted_[view->id()] = byPlay;
    }
    view->view().ForgetAllCalls();
  }
  // One event for the root is enough, as the receivers destroy its node with all that is below.
  client.Raise(ManualDestroyCodePhoton, RoomTable{{"photonviewid", root->id()}, {"byPlay", byPlay}});
  Destroy(object);
}

void BundleSpawner::ForgetSpawn(int32_t id) {
  Multiplayer::Client().ForgetEvents(ManualInstantiationCodePhoton, RoomTable{{"photonviewid", id}});
}

// The line dropped before the room heard of it.
void BundleSpawner::DeleteAgain(int32_t id) {
  // The object is gone here, so a bare view with its number is made just to have its kept calls
  // forgotten.
  auto view = Make<RoomView>(Multiplayer::Client());
  view->SetId(id);
  view->ForgetAllCalls();
  ForgetSpawn(id);
  // The caller has made sure that the number is in deleted_; otherwise the brackets would add it.
  Multiplayer::Client().Raise(ManualDestroyCodePhoton, RoomTable{{"photonviewid", id}, {"byPlay", deleted_[id]}});
}

// ---- what others do

void BundleSpawner::OnEvent(const RoomEvent& event) {
  const RoomTable* table = event.content.As<RoomTable>();
  // The answer carries a number and not a table, so it is handled before the check for one. Only
  // this device's own question counts.
  if (event.code == ReplayDoneCode && event.sender == Multiplayer::Client().me().actor)
    return OnAnswer(event.content.Or<int32_t>(0));
  if (!table) return;
  if (event.code == ManualInstantiationCodePhoton) return LoadAsyncObject(*table).Forget();
  if (event.code != ManualDestroyCodePhoton) return;
  int32_t id = Entry<int32_t>(*table, "photonviewid");
  NetView* view = NetView::Find(id);
  // If the room gives the object to anybody who asks, others may delete it as well.
  const bool guarded = view && view->view().taking() == RoomView::Taking::OwnerAnswers;
  RoomPlayer* owner = guarded ? Multiplayer::Client().room()->Find(view->view().owner()) : nullptr;
  // With owner 3 present, a deletion sent by 5 is refused; once 3 is inactive or has left, it goes
  // through.
  if (owner && !owner->inactive && owner->actor != event.sender) {
    return Log::Warning(std::string(Name) + "Player " + std::to_string(event.sender) + " can't delete object " +
                        std::to_string(id) + ": it belongs to somebody who is here.");
  }
  if (view) {
    RoomPlayer* by = Multiplayer::Client().room()->Find(event.sender);
    // Comes before Destroy, so that the object can still react.
    TellGoing(*view, by, Entry<bool>(*table, "byPlay"));
    Destroy(view->node());
  }
  Log::Info(std::string(Name) + "Deleted object " + std::to_string(id));
}

// Holds back what the room says while an object loads, since it may be about that object.
class BundleSpawner::Loading {
 public:
  explicit Loading(BundleSpawner& spawner) : spawner_(spawner) {
    // Loads can overlap. With two running, the first to end leaves the count at 1 and the room
    // stays held back; the second brings it to 0 and lets it speak.
    ++spawner.spawnsLoading;
    Multiplayer::Client().Hold(true);
  }
  Loading(const Loading&) = delete;
  ~Loading() {
    --spawner_.spawnsLoading;
    // Once its scene has gone, the next one says what waits.
    if (!spawner_.Ended() && !spawner_.spawnsLoading && !BundleLoader::Instance->IsLoading)
      Multiplayer::Client().Hold(false);
  }

 private:
  BundleSpawner& spawner_;  // in memory for as long as its task
};

// Takes the table by value, because the task goes on after the event that brought it has been
// handled.
Task<> BundleSpawner::LoadAsyncObject(RoomTable table) {
  RoomClient& client = Multiplayer::Client();
  int32_t id = Entry<int32_t>(table, "photonviewid");
  if (NetView::Find(id)) {
    // Told again, so it still exists in the room: EndReplayWindow leaves it alone.
    if (replayWindowOpen) reannounced.push_back(id);
    co_return;
  }
  // The room still tells of an object that was deleted here, so the deletion is sent once more
  // instead of loading it.
  if (replayWindowOpen && deleted_.contains(id)) co_return DeleteAgain(id);
  deleted_.erase(id);  // its number came round again
  std::string key = Entry<std::string>(table, "prefabname");
  // Lives until the task returns, so events held back meanwhile are heard only after Wake, when
  // the object can be found by its number.
  const Loading loading(*this);
  Own<JoinedRoom> room(client.room());
  Ref<Node> object = co_await Instantiate(key, Entry<Vector3>(table, "position"), Entry<Quaternion>(table, "rotation"),
                                          Entry<bool>(table, "userPrefabExtension"));
  if (Ended()) co_return;
  if (!object)
    co_return Log::Error(Missing("LoadAsyncObject", "what another player made of '" + key + "' is skipped here."));
  NetView* root = object->Get<NetView>();
  // Stricter than SpawnObject: after a rejoin even the same room counts as another, since it tells
  // of the object again and this copy would be a second one.
  if (root && room == client.room()) {
    root->view().SetId(id);
    root->view().createdWith = Entry<RoomList>(table, "customdata");
    Wake(*root, table);
    co_return;
  }
  if (!root)
    Log::Error(Missing("LoadAsyncObject",
                       "'" + object->name + "' has no view on its root, so it can't be shared; it is destroyed."));
  Destroy(*object);
}

// ---- what the room has heard

int32_t BundleSpawner::AskRoom() {
  RoomClient& client = Multiplayer::Client();
  client.RaiseTo({client.me().actor}, ReplayDoneCode, ++asked_);
  return asked_;
}

void BundleSpawner::OnAnswer(int32_t number) {
  answered_ = number;
  // An answer to a later question will do as well, as it too comes after all that the replay said.
  if (replayWindowOpen && number >= replayDone_) EndReplayWindow(true);
}

Task<> BundleSpawner::HearAll() {
  Own<JoinedRoom> room(Multiplayer::Client().room());
  if (!room) co_return;
  // Asks once, then waits. If the question was number 5, an answer of 5 or more ends it; so does a
  // change of room, after which the answer may not come.
  for (int32_t answer = AskRoom(); answered_ < answer && room == Multiplayer::Client().room() && !Ended();)
    co_await NextFrame();
}

// ---- back in the room

void BundleSpawner::BeginReplayWindow() {
  RoomClient& client = Multiplayer::Client();
  if (replayWindowOpen || !client.room()) return;
  replayWindowOpen = true;
  // Seconds of real time. OnFrame gives the replay up after that, so that a lost answer can't keep
  // the filter in place.
  replayWindowUntil = Clock::RealTime() + 60;
  survivingViews.clear();
  reannounced.clear();
  droppedReplays = 0;
  for (RoomView* view : client.Views()) {
    // Taken before any replayed event is handled, so it holds just what outlasted the drop.
    if (view->id()) survivingViews.push_back(view->id());
  }
  // Calls carry the number of their view under the byte key 0. Repeated ones for views that still
  // stand are dropped, because they ran here before; announcements have text keys and pass.
  client.filter = [this](const RoomEvent& event) {
    const RoomTable* call = event.again ? event.content.As<RoomTable>() : nullptr;
    const int32_t* id = call ? call->Get<int32_t>(uint8_t{0}) : nullptr;
    if (!id || !Contains(survivingViews, *id)) return true;
    ++droppedReplays;
    return false;
  };
  // Asked last, when the lists are empty and the filter stands, so that the answer closes a window
  // that was ready from its start.
  replayDone_ = AskRoom();
}

void BundleSpawner::EndReplayWindow(bool replayed) {
  if (!std::exchange(replayWindowOpen, false)) return;
  RoomClient& client = Multiplayer::Client();
  client.filter = nullptr;
  int removed = 0;
  // If the replay was given up, what was not told again proves nothing, so the list is empty and
  // no object is touched.
  for (BundleObjectTag* tag : replayed ? BundleObjectTag::All() : std::vector<BundleObjectTag*>()) {
    NetView* view = tag->node().Get<NetView>();
    if (!view || !Contains(survivingViews, view->id()) || Contains(reannounced, view->id())) continue;
    // Nobody else deletes what is ours: the room has never heard of it.
    bool ours = view->view().owner() == client.me().actor;
    // Say 1001 is ours, 2001 and 2002 are not, and only 2001 was told again: 1001 is announced
    // anew, 2001 was skipped above, 2002 is destroyed. If no surviving object was told again,
    // those of others all stay. Ours go only when SayAgain refuses.
    if (ours ? SayAgain(*tag) : reannounced.empty()) continue;
    TellGoing(*view, nullptr, false);
    Destroy(tag->node());
    ++removed;
  }
  // After the loop, so that objects the room had not heard of are announced before their views
  // call again.
  for (RoomView* view : Multiplayer::InRoom() ? client.Views() : std::vector<RoomView*>()) view->CallAgain();
  Log::Info(std::string(Name) + "Rejoin replay " + (replayed ? "done" : "given up") + ": " +
            std::to_string(reannounced.size()) + " objects already here, " + std::to_string(droppedReplays) +
            " repeated calls dropped, " + std::to_string(removed) + " objects deleted meanwhile removed.");
}

bool BundleSpawner::SayAgain(const BundleObjectTag& tag) {
  for (const Own<Component>& component : tag.node().components()) {
    auto* handler = As<SpawnHandler>(*component);
    // One handler that answers false is enough: nothing is announced, and EndReplayWindow destroys
    // the object.
    if (handler && !handler->OnUnheard()) return false;
  }
  Announce(tag);
  return true;
}

void BundleSpawner::OnFrame() {
  if (replayWindowOpen && (Clock::RealTime() > replayWindowUntil || !Multiplayer::InRoom())) EndReplayWindow(false);
}
