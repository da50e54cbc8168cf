// What a person in the room wears.
#include "app/interface/cover/QueltEntryClock.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "app/people/avatars/QueltBlobShadow.h"
#include "app/people/avatars/QueltHumanoid.h"
#include "app/people/players/NameBoard.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/players/QueltPlayerReveal.h"
#include "app/people/players/QueltTagFacing.h"
#include "app/people/players/SoftSteps.h"
#include "engine/animation/Animator.h"
#include "engine/physics/Mover.h"
#include "engine/render/SkinnedRenderer.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Waits.h"

namespace {
constexpr float BoardHeight = 0.34f;                       // metres; above the top of the head
constexpr float OwnBoardGone = 1.6f, OwnBoardFull = 2.6f;  // metres from the camera
}  // namespace

// The raised ask_ makes an earlier Dress that is still under way stale. url_ holds the wish at
// once, so that OnProperties can compare with it before anything is loaded.
void PlayerNetworkSetup::LoadAvatar(std::string url) {
  url_ = url;
  Dress(std::move(url), ++ask_).Forget();
}

Task<> PlayerNetworkSetup::Dress(std::string url, int ask) {
  std::string first = url;
  Ref<Node> avatar = co_await QueltAvatarLoader::LoadAsync(url, Ref<Node>(node()));
  // The default is tried only while nothing is worn; whoever wears something keeps it.
  if (!avatar && !Ended() && ask == ask_ && !model_ && url != QueltAvatarDefaults::AvatarUrl) {
    Log::Warning("[PlayerNetworkSetup] Avatar " + url + " failed; falling back to the default.");
    url = QueltAvatarDefaults::AvatarUrl;
    avatar = co_await QueltAvatarLoader::LoadAsync(url, Ref<Node>(node()));
  }
  // Loading takes time: the component may have ended or a newer wish come meanwhile. Then the
  // loaded model belongs to nobody and must be destroyed here.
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
    // Back to what is worn, so that the failed link, published once more, differs from url_ and is
    // loaded anew.
    url_ = worn_;
  } else {
    Log::Warning("[PlayerNetworkSetup] No avatar could be loaded for " + node().name + "; the room opens without it.");
    if (mine) QueltEntryClock::Mark("your avatar could not be loaded (" + first + "); not waiting for it");
  }
  // Ends the wait of the loading cover after a failure too. A stale request has returned before
  // this and leaves it to the newer one.
  undressed_.End();
  if (avatar && url == first) co_return;
  // The line may have been down for a moment. Nobody shall look like somebody else for the whole lesson.
  for (const float wait : {10.0f, 30.0f, 120.0f}) {
    // Without load times, the retries come 10, 40 and 160 seconds after the failure. A raised ask_
    // ends them.
    co_await RealSeconds(wait);
    if (Ended() || ask != ask_) co_return;
    avatar = co_await QueltAvatarLoader::LoadAsync(first, Ref<Node>(node()));
    if (!avatar) continue;
    if (Ended() || ask != ask_) co_return Destroy(*avatar);
    worn_ = url_ = first;
    co_return Wear(*avatar);
  }
}

void PlayerNetworkSetup::HoldEntryUntilDressed() {
  if (!mine || avatarLoaded || undressed_.waiting()) return;
  undressed_.Begin("your avatar (" + node().name + ")");
  WearAnotherMeanwhile().Forget();
}

// A link that answers nothing doesn't keep anybody out: their own avatar takes over once it comes.
Task<> PlayerNetworkSetup::WearAnotherMeanwhile() {
  co_await RealSeconds(QueltPlayerReveal::ModelPatience);
  if (Ended() || model_) co_return;
  Ref<Node> avatar =
      co_await QueltAvatarLoader::LoadAsync(std::string(QueltAvatarDefaults::AvatarUrl), Ref<Node>(node()));
  if (Ended() || !avatar) co_return;
  // The wished avatar arrived during this load and wins. Neither ask_ nor url_ is touched in this
  // method, so Dress goes on and can still replace the default.
  if (model_) co_return Destroy(*avatar);
  worn_ = QueltAvatarDefaults::AvatarUrl;
  Wear(*avatar);
  undressed_.End();
}

void PlayerNetworkSetup::Wear(Node& model) {
  TakeOff();
  model_ = model;
  model.SetLocalPose({}, {}, model.localScale());
  model.SetLayers(static_cast<uint8_t>(Layers::Number("Player")));
  auto* animator = node().Get<Animator>();
  if (auto* worn = model.Get<Animator>(); animator && worn) {
    // Rebind comes between taking and applying the values, so that parameters and layer weights
    // carry over to the new skeleton. The model's own animator is off, for the one on this node
    // moves it.
    AnimatorSnapshot before = AnimatorSnapshot::Take(*animator);
    worn->SetEnabled(false);
    animator->SetBody(worn->body());
    animator->Rebind();
    before.Apply(*animator);
  }
  Node* top = QueltHumanoid::HeadTop(animator);
  head_ = top ? *top : model;
  // Must follow SetLayers, for it gives the skins another layer than the rest of the model.
  if (mine) WearAsMine(model);
  node().Need<SoftSteps>().body = model;
  QueltBlobShadow::Attach(node());
  if (animator && !mine && node().Get<NetView>()) CatchUpAnimator(*animator);
  if (avatarUI) {
    auto& anchor = avatarUI->Need<QueltNamePlateAnchor>();
    anchor.body = model;
    anchor.head = *head_;
    // A head top 1.70 above the model's origin puts the board at 2.04.
    anchor.height = head_->position().y - model.position().y + BoardHeight;
    if (mine) {  // one's own name doesn't fill the view
      auto& tag = avatarUI->Need<QueltTagFacing>();
      tag.goneWithin = OwnBoardGone;
      tag.fadeFrom = OwnBoardFull;
    }
    avatarUI->SetActive(true);
  }
  // Set before the event, so that its listeners find it true; RPC_SendAnimatorState answers only
  // from then on.
  avatarLoaded = true;
  onPlayerLoaded(*head_);
}

// One's own body can be touched and is left out of one's own view from near.
void PlayerNetworkSetup::WearAsMine(Node& model) {
  std::vector<SkinnedRenderer*> skins = model.AllBelow<SkinnedRenderer>(false);
  for (SkinnedRenderer* skin : skins) skin->node().layer = static_cast<uint8_t>(Layers::Number("LocalAvatarBody"));
  if (!skins.empty()) {
    // One capsule on the first skin covers them all. Its radius is a quarter of the wider side:
    // 1.2 gives 0.3, while arms stretched to 1.8 would give 0.45 and are held to 0.4.
    Bounds body = skins[0]->WorldBounds();
    for (SkinnedRenderer* skin : skins) body.Add(skin->WorldBounds());
    Vector3 size = body.size();
    skins[0]->node().Need<Collider>().SetCapsule(skins[0]->node().world().Inverse().Point(body.center()),
                                                 std::clamp(std::max(size.x, size.z) / 4, 0.15f, 0.4f), size.y);
  }
}

void PlayerNetworkSetup::TakeOff() {
  if (!model_) return;
  model_->SetActive(false);
  Destroy(*model_);
  model_ = head_ = nullptr;
}
