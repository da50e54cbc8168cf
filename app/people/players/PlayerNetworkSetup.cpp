#include "app/people/players/PlayerNetworkSetup.h"

#include "app/entry/content/QueltEntryClock.h"
#include "app/entry/rooms/BundleSpawner.h"
#include "app/entry/rooms/Multiplayer.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "app/people/avatars/QueltHumanoid.h"
#include "app/people/players/QueltPlayerReveal.h"
#include "base/Log.h"
#include "engine/animation/Animator.h"
#include "engine/physics/Mover.h"

namespace {

constexpr float BoardHeight = 0.34f;  // above the top of the head

std::string Published(const RoomPlayer* player) {
  const std::string* link = player ? player->properties.Get<std::string>("av") : nullptr;
  return link ? *link : "";
}

}  // namespace

void PlayerNetworkSetup::OnCreate() {
  // Whoever decides in the room has the things of those who left, but is not them.
  if (NetView* view = node().Get<NetView>(); view && view->id()) mine = view->view().creator() == Multiplayer::Client().me().actor;
  if (mine && !Instance.Get()) Instance = Ref<PlayerNetworkSetup>(this);
}

void PlayerNetworkSetup::OnEnable() {
  if (std::ranges::find(Live.Get(), this) == Live->end()) Live->push_back(Ref<PlayerNetworkSetup>(this));
}

void PlayerNetworkSetup::OnDisable() {
  std::erase_if(Live.Get(), [&](const auto& one) { return !one || one == this; });
}

void PlayerNetworkSetup::OnSpawned(NetView& view) {
  JoinedRoom* room = Multiplayer::Client().room();
  owner_ = Ref<RoomPlayer>(room ? room->Find(view.view().creator()) : nullptr);
  if (!owner_) return Go();
  node().name = "[Player]" + owner_->nickname;
  if (PlayerName_Text) PlayerName_Text->SetTags(false).SetText(owner_->nickname);
  if (cam) cam->node().SetActive(mine);
  if (auto* mover = node().Get<Mover>(); mover && !mine) mover->SetEnabled(false);
  Multiplayer::Client().PropertiesChanged.Listen(this, &PlayerNetworkSetup::OnProperties);
  Multiplayer::Client().PlayerLeft.Listen(this, &PlayerNetworkSetup::OnLeft);
  const RoomList& data = view.view().createdWith;
  QueltPlayerReveal::Attach(*this, data.size() > 1 && data[1].Or<bool>(false));
  std::string link = Published(owner_.Get());
  if (link.empty() && !data.empty()) link = data[0].Or<std::string>("");
  LoadAvatar(QueltAvatarDefaults::OrDefault(link));
}

// Somebody whose line dropped may come back to where they stand.
void PlayerNetworkSetup::OnLeft(RoomPlayer& player) {
  if (owner_ == &player && !player.inactive) Go();
}

void PlayerNetworkSetup::Go() {
  RoomClient& client = Multiplayer::Client();
  NetView* view = node().Get<NetView>();
  if (view && client.IsMaster()) client.ForgetEvents(BundleSpawner::ManualInstantiationCodePhoton, RoomTable{{"photonviewid", view->id()}});
  node().SetActive(false);
  Destroy(node());
}

void PlayerNetworkSetup::OnProperties(RoomPlayer& player, const RoomTable& changes) {
  if (owner_ != &player || !changes.Find(std::string_view("av"))) return;
  std::string link = QueltAvatarDefaults::OrDefault(Published(&player));
  if (link != url_) LoadAvatar(link);
}

// ---- avatars

void PlayerNetworkSetup::LoadAvatar(std::string url) {
  url_ = url;
  Dress(std::move(url), ++ask_).Forget();
}

Task<> PlayerNetworkSetup::Dress(std::string url, int ask) {
  std::string first = url;
  Ref<Node> avatar = co_await QueltAvatarLoader::LoadAsync(url, Ref<Node>(node()));
  if (!avatar && !Ended() && ask == ask_ && !model_ && url != QueltAvatarDefaults::AvatarUrl) {
    Log::Warning("[PlayerNetworkSetup] Avatar " + url + " failed; falling back to the default.");
    url = QueltAvatarDefaults::AvatarUrl;
    avatar = co_await QueltAvatarLoader::LoadAsync(url, Ref<Node>(node()));
  }
  if (Ended() || ask != ask_) {
    if (avatar) Destroy(*avatar);
    co_return;
  }
  if (avatar) {
    bool swapped = model_ != nullptr;
    worn_ = url;
    Wear(*avatar);
    if (mine && !swapped) QueltEntryClock::Mark("your avatar is on");
  } else if (model_) {
    Log::Warning("[PlayerNetworkSetup] Avatar " + first + " failed; keeping the one worn.");
    url_ = worn_;
  } else {
    Log::Warning("[PlayerNetworkSetup] No avatar could be loaded for " + node().name + "; the room opens without it.");
    if (mine) QueltEntryClock::Mark("your avatar could not be loaded (" + first + "); not waiting for it");
  }
}

void PlayerNetworkSetup::Wear(Node& model) {
  TakeOff();
  model_ = model;
  auto* animator = node().Get<Animator>();
  if (auto* worn = model.Get<Animator>(); animator && worn) {
    worn->SetEnabled(false);
    animator->SetBody(worn->body());
    animator->Rebind();
  }
  Node* top = QueltHumanoid::HeadTop(animator);
  head_ = top ? *top : model;
  if (avatarUI) {
    avatarUI->SetParent(head_.Get(), Keep::World);
    avatarUI->SetPosition(head_->position() + Up * BoardHeight);
    avatarUI->SetActive(!mine);
  }
  avatarLoaded = true;
  onPlayerLoaded(*head_);
}

void PlayerNetworkSetup::TakeOff() {
  if (!model_) return;
  if (avatarUI) avatarUI->SetParent(&node(), Keep::World);
  model_->SetActive(false);
  Destroy(*model_);
  model_ = head_ = nullptr;
}
