/*
 * Ties a body in the room to the person who owns it. OnCreate decides whether it is played here;
 * OnSpawned registers the calls, finds the owner and starts the first avatar, while later changes
 * of the "av" property come in through OnProperties. The body goes when its owner leaves. A copy
 * that has just been dressed asks its owner for the animator's state, which travels back as an
 * AnimatorSnapshot and is applied there.
 */
#include "app/people/players/PlayerNetworkSetup.h"

#include "app/backend/session/UserData.h"
#include "app/interface/notices/RoomNotice.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "app/people/players/QueltPlayerReveal.h"
#include "engine/animation/Animator.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/physics/Mover.h"
#include "engine/scene/Layers.h"

using namespace Quelt::UI;

namespace {

std::string Published(const RoomPlayer* player) {
  const std::string* link = player ? player->properties.Get<std::string>("av") : nullptr;
  return link ? *link : "";
}

}  // namespace

void PlayerNetworkSetup::OnCreate() {
  // The deciding device owns the bodies of people who left, but isn't them.
  if (NetView* view = node().Get<NetView>(); view && view->id())
    mine = view->view().creator() == Multiplayer::Client().me().actor;
  // The first own body becomes Instance; a later one doesn't replace it while it is there.
  if (mine && !Instance.Get()) Instance = this;
}

void PlayerNetworkSetup::OnEnable() {
  // Live holds each person once, however often the component is enabled.
  if (std::ranges::find(Live.Get(), this) == Live->end()) Live->push_back(Ref<PlayerNetworkSetup>(this));
}

void PlayerNetworkSetup::OnDisable() {
  std::erase_if(Live.Get(), [&](const auto& one) { return !one || one == this; });
}

void PlayerNetworkSetup::OnStart() {
  if (!mine) return;
  UserData* user = UserData::Instance.Get();
  NetView* view = node().Get<NetView>();
  if (user && user->isLoggedIn && user->isAdmin && view && view->id())
    view->view().Call(CallTo::EveryoneKept, "InitTickForOthers", true);
}

void PlayerNetworkSetup::OnSpawned(NetView& view) {
  JoinedRoom* room = Multiplayer::Client().room();
  owner_ = Ref<RoomPlayer>(room ? room->Find(view.view().creator()) : nullptr);
  Calls& calls = view.view().calls;
  calls.Add("InitTickForOthers", this, &PlayerNetworkSetup::InitTickForOthers);
  calls.Add("RPC_SendAnimatorState", this, &PlayerNetworkSetup::RPC_SendAnimatorState);
  calls.Add("RPC_AnimatorState", this, &PlayerNetworkSetup::RPC_AnimatorState);
  calls.Add(std::string(RangeCall), this, &PlayerNetworkSetup::RPC_ChangePlayerAudioRange);
  if (!owner_) return Go();  // what was kept of them is still told
  node().name = "[Player]" + owner_->nickname;
  if (PlayerName_Text) PlayerName_Text->SetTags(false).SetText(owner_->nickname);
  if (cam) cam->node().SetActive(mine);
  Multiplayer::Client().PropertiesChanged.Listen(this, &PlayerNetworkSetup::OnProperties);
  Multiplayer::Client().PlayerLeft.Listen(this, &PlayerNetworkSetup::OnLeft);
  const RoomList& data = view.view().createdWith;
  QueltPlayerReveal::Attach(*this, data.size() > 1 && data[1].Or<bool>(false));
  // The published link goes before the one from the spawning, which may be older; with neither,
  // the default is worn.
  std::string link = Published(owner_.Get());
  if (link.empty() && !data.empty()) link = data[0].Or<std::string>("");
  LoadAvatar(QueltAvatarDefaults::OrDefault(link));
}

void PlayerNetworkSetup::OnLeft(RoomPlayer& player) {
  if (!(owner_ == &player)) return;
  if (!mine && !player.nickname.empty() && !Quiet::Now())  // not in the middle of a film
    RoomNotice::Tell("world.left", player.nickname, "person_remove");
  Go();
}

// The deciding device inherits a leaver's body, and also removes it from the room's memory.
void PlayerNetworkSetup::Go() {
  node().SetActive(false);
  // The spawner is handed the node, so this comes before Destroy.
  if (BundleSpawner* spawner = BundleSpawner::Instance.Get()) spawner->DeleteObject(node());
  Destroy(node());
}

void PlayerNetworkSetup::OnProperties(RoomPlayer& player, const RoomTable& changes) {
  if (owner_ != &player || !changes.Find(std::string_view("av"))) return;
  std::string link = QueltAvatarDefaults::OrDefault(Published(&player));
  // Say A is worn and B has failed, so that url_ is A again. B published once more is loaded anew;
  // A published raises ask_ and ends the retries for B. A link that equals url_ but isn't worn
  // starts nothing new.
  if (link != url_)
    LoadAvatar(link);
  else if (link == worn_)
    ++ask_;  // one that failed isn't tried again
}

// To the nearest free place around, with a way to it and ground below it. Those who come at once begin on different
// sides.
void PlayerNetworkSetup::StepAside() {
  constexpr float Aside = 1.5f, TooNear = 0.6f;  // metres
  // That makes 24 tries: eight directions at 1.5, then 3, then 4.5 metres.
  constexpr int Ways = 8, Rings = 3;
  auto* mover = node().Get<Mover>();
  auto taken = [&] {
    return std::ranges::any_of(Live.Get(), [&](const auto& other) {
      return other && !(other == this) && Distance(other->node().position(), node().position()) < TooNear;
    });
  };
  if (!mover) return;
  if (!mover->onGround()) {  // who has just come still falls: what counts is where they land
    constexpr float Fall = 2;
    const Vector3 above = node().position();
    mover->Move(-Up * Fall);
    // Who lands on a taken place stays down there, for the search needs ground; otherwise the
    // probe is undone and the fall goes on.
    if (!mover->onGround() || !taken()) node().SetPosition(above);
  }
  if (!taken()) return;
  const Vector3 place = node().position();
  const int first = owner_ ? owner_->actor : 0;
  for (int i = 0; i < Ways * Rings; ++i) {
    // Actor 1 begins at 135 degrees, actor 2 at 180. The ninth try, with i = 8, is the first at 3
    // metres.
    const float way = 90 + 360.0f / Ways * static_cast<float>(first + i),
                far = Aside * static_cast<float>(1 + i / Ways);
    mover->Move(Quaternion::Around(Up, way) * Forward * far);
    if (mover->onGround() && !taken()) return;
    // Each try starts from the same place, and if the last one fails too, the person is back
    // there.
    node().SetPosition(place);
  }
}

// ---- what others say about a person

void PlayerNetworkSetup::InitTickForOthers(bool tickStatus, const SentBy& by) {
  if (LoggedInTick && FromOwner(by)) LoggedInTick->SetActive(tickStatus);
}

void PlayerNetworkSetup::RPC_ChangePlayerAudioRange(float range) {
  if (avatarAudioSource) avatarAudioSource->maxDistance = range;
}

void PlayerNetworkSetup::CatchUpAnimator(Animator& animator) {
  // Until the owner answers, the copy stands on the ground instead of falling.
  for (auto [name, now] : {std::pair{"IsGrounded", true}, {"FreeFall", false}, {"JumpTrigger", false}})
    animator.SetBool(name, now);
  if (Multiplayer::InRoom() && owner_ && !owner_->inactive)
    node().Get<NetView>()->view().CallOne(*owner_, "RPC_SendAnimatorState");
}

void PlayerNetworkSetup::RPC_SendAnimatorState(const SentBy& by) {
  auto* animator = node().Get<Animator>();
  // Only the device that plays this person answers, and only once the animator is ready; a
  // snapshot taken before would be empty.
  if (!mine || !by.sender || !avatarLoaded || !animator || !animator->Ready()) return;
  AnimatorSnapshot now = AnimatorSnapshot::Take(*animator);
  node().Get<NetView>()->view().CallOne(*by.sender, "RPC_AnimatorState", now.ids, now.values, now.weights);
}

void PlayerNetworkSetup::RPC_AnimatorState(const Ints& ids, const RoomList& values, const Floats& weights,
                                           const SentBy& by) {
  auto* animator = node().Get<Animator>();
  // The state counts only from the owner, and doesn't overwrite the body played here.
  if (!mine && animator && FromOwner(by)) AnimatorSnapshot{ids, values, weights}.Apply(*animator);
}

// ---- the state of an animator

PlayerNetworkSetup::AnimatorSnapshot PlayerNetworkSetup::AnimatorSnapshot::Take(const Animator& animator) {
  AnimatorSnapshot now;
  if (!animator.Ready()) return now;
  for (const AnimatorPlan::Parameter& one : animator.plan()->parameters) {
    // A trigger is a moment, not a state: passed on, it would fire late for whoever has just come.
    if (one.kind == AnimatorPlan::Kind::Trigger) continue;
    now.ids.push_back(one.id);
    // The types matter: SetIfPresent picks the setter by the type stored here, hence the explicit
    // int32_t.
    if (one.kind == AnimatorPlan::Kind::Float)
      now.values.emplace_back(animator.GetFloat(one.id));
    else if (one.kind == AnimatorPlan::Kind::Int)
      now.values.emplace_back(int32_t{animator.GetInt(one.id)});
    else
      now.values.emplace_back(animator.GetBool(one.id));
  }
  for (int i = 0; i < animator.LayerCount(); ++i) now.weights.push_back(animator.LayerWeight(i));
  return now;
}

void PlayerNetworkSetup::AnimatorSnapshot::Apply(Animator& animator) const {
  // An id and its value belong together by index, so the shorter list sets the end.
  for (size_t i = 0; i < std::min(ids.size(), values.size()); ++i) SetIfPresent(animator, ids[i], values[i]);
  int layers = std::min(static_cast<int>(weights.size()), animator.LayerCount());
  // Layer 0 is left alone though its weight is sent, which keeps index and layer equal. Three
  // weights for an animator with two layers set only layer 1.
  for (int i = 1; i < layers; ++i) animator.SetLayerWeight(i, weights[static_cast<size_t>(i)]);
}

void PlayerNetworkSetup::AnimatorSnapshot::SetIfPresent(Animator& animator, int32_t id, const RoomValue& value) {
  if (const float* number = value.As<float>()) animator.SetFloat(id, *number);
  if (const int32_t* number = value.As<int32_t>()) animator.SetInt(id, *number);
  if (const bool* flag = value.As<bool>()) animator.SetBool(id, *flag);
}
