/*
 * Lets a person build up from the floor after they arrive or are moved, and tells the room about
 * moves. The static half keeps the shared materials and the chime, sends and receives the teleport
 * event, and starts a run on the person's node. The run may first hide them until they reach the
 * target; then it sets off the burst, dresses their renderers in copies of the effect material,
 * drives these frame by frame and puts the old materials back. Events of others are shown only
 * after Listen was called.
 */
#include "app/people/players/QueltMaterialize.h"

#include "app/files/models/QueltShaderWarmup.h"
#include "app/network/Multiplayer.h"
#include "app/people/players/QueltMaterializeFx.h"
#include "base/Log.h"
#include "engine/bundles/Resources.h"
#include "engine/device/Texture.h"
#include "engine/render/Camera.h"
#include "engine/render/ParticleRenderer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

struct QueltMaterialize::Look {
  Own<Material> body, spark, ring, column;
  Own<SoundClip> chime;
};

// Made once per run and then kept, failure included: without the two materials an empty Look stays
// behind, whose missing body makes each later call return null without another warning.
QueltMaterialize::Look* QueltMaterialize::Ready() {
  static PerRun<std::optional<Look>> look;
  if (look.Get()) return look->value().body ? &**look : nullptr;
  Look& made = look->emplace();
  auto body = Resources::Get<Material>("QUELT/Fx/Materialize"),
       glow = Resources::Get<Material>("QUELT/Fx/MaterializeGlow");
  if (!body || !glow) {
    Log::Warning("[QueltMaterialize] effect materials missing or unsupported here.");
    return nullptr;
  }
  const Color bright{Accent.r * Intensity, Accent.g * Intensity, Accent.b * Intensity, 1};
  auto copy = [&](int shape, float strength) {
    Own<Material> material = glow->Copy();
    material->name = "QueltMaterializeGlow" + std::to_string(shape);
    material->Set("_Shape", static_cast<float>(shape));
    material->SetColor({bright.r * strength, bright.g * strength, bright.b * strength, strength});
    return material;
  };
  made.body = body->Copy();
  made.body->name = "QueltMaterializeBody";
  made.body->Set("_EdgeColor", bright);
  // Without a soft surface there is no spark material, yet the rest still counts as ready, as only
  // the body is asked for.
  if (const Own<Material> soft = ParticleRenderer::Surface(ParticleRenderer::Shape::Soft)) {
    made.spark = soft->Copy();
    made.spark->SetColor(Lerp(Accent, {1, 1, 1, 1}, 0.8f));
  }
  made.ring = copy(1, 1);
  made.column = copy(2, 0.85f);
  made.chime = QueltMaterializeChime::Make();
  return &made;
}

Own<Material> QueltMaterialize::Body() { return Ready() ? Ready()->body : nullptr; }

void QueltMaterialize::Burst(Vector3 feet, float height) {
  Look* look = Ready();
  if (look) QueltMaterializeFx::Build(feet, height, {look->ring, look->column, look->spark, look->chime});
}

void QueltMaterialize::Appear(PlayerNetworkSetup* player) {
  if (player && Ready()) player->node().Need<QueltMaterializeRun>().Begin(*player);
}

void QueltMaterialize::Teleported(PlayerNetworkSetup* player, Vector3 from, Vector3 to) {
  if (!player || !Ready()) return;
  Burst(from, 1.8f);
  player->node().Need<QueltMaterializeRun>().Arrive(*player, to);
}

// ---- told to the others

void QueltMaterialize::AnnounceTeleport(PlayerNetworkSetup* player, Vector3 from, Vector3 to) {
  Teleported(player, from, to);
  NetView* view = player ? player->node().Get<NetView>() : nullptr;
  // Received reads these three by position and type, so both must change together.
  if (view && Multiplayer::InRoom()) Multiplayer::Client().Raise(TeleportEvent, RoomList{view->id(), from, to});
}

void QueltMaterialize::Listen() {
  Multiplayer::Client().Happened.Listen(Action<const RoomEvent&>(&QueltMaterialize::Received));
  QueltShaderWarmup::Begins->Listen(Action<Camera&>(&QueltMaterialize::Rehearse));
}

// People appear in the very moment in which the cover opens.
void QueltMaterialize::Rehearse(Camera& eye) {
  const Look* look = Ready();
  if (!look) return;
  QueltShaderWarmup::TryOn(eye, look->body);
  const Vector3 inSight = eye.node().position() + Forward * 3 - Up;  // it looks forward first
  QueltMaterializeFx::Build(inSight, 2, {look->ring, look->column, look->spark, {}}).SetParent(&eye.node());
}

void QueltMaterialize::Received(const RoomEvent& event) {
  const RoomList* content = event.code == TeleportEvent ? event.content.As<RoomList>() : nullptr;
  if (!content || content->size() < 3) return;
  const int32_t* id = (*content)[0].As<int32_t>();
  const Vector3 *from = (*content)[1].As<Vector3>(), *to = (*content)[2].As<Vector3>();
  NetView* view = id && from && to ? NetView::Find(*id) : nullptr;
  // Only the creator of a view can have its person shown as moved; news about somebody else's view
  // is dropped.
  if (view && view->view().creator() == event.sender) Teleported(view->node().Get<PlayerNetworkSetup>(), *from, *to);
}

// ---- one person

void QueltMaterializeRun::Begin(PlayerNetworkSetup& who) {
  Stop();
  player_ = who;
  Run(Build());
}

void QueltMaterializeRun::Arrive(PlayerNetworkSetup& who, Vector3 to) {
  Stop();
  player_ = who;
  Run(Travel(to));
}

// The old materials must be back before a new run swaps, or Swap would keep the effect's copies as
// the ones to restore.
void QueltMaterializeRun::Stop() {
  StopRoutines();
  Hold(false);
  Restore();
}

Routine QueltMaterializeRun::Travel(Vector3 to) {
  Hold(true);
  // After 1.2 s they are built wherever they stand, so a position that never comes can't leave
  // them hidden.
  for (double end = Clock::RealTime() + ArrivePatience;
       Clock::RealTime() < end && Distance(player_->node().position(), to) > ArrivedWithin;) {
    co_await NextFrame();
  }
  Hold(false);
  Run(Build());
}

void QueltMaterializeRun::Hold(bool hidden) {
  std::vector<Renderer::Hide> held;
  if (hidden) {
    for (Renderer* renderer : Gather()) held.emplace_back(*renderer);
  }
  std::swap(*held_, held);
}

std::vector<Renderer*> QueltMaterializeRun::Gather() const {
  const Node& body = player_->model() ? *player_->model() : player_->node();
  std::vector<Renderer*> all = body.AllBelow<Renderer>();
  // What is drawn with a Distance Field shader, such as text, keeps its own material and isn't
  // hidden by Hold.
  std::erase_if(all, [](Renderer* renderer) {
    const Material* material = renderer->material();
    return material && material->shader().name().find("Distance Field") != std::string::npos;
  });
  return all;
}

Routine QueltMaterializeRun::Build() {
  constexpr float Most = 2.6f, Least = 1.1f;
  std::vector<Renderer*> body = Gather();
  const Node& node = player_->node();
  float feet = node.position().y, top = feet;
  for (Renderer* renderer : body) {
    if (!renderer->hiddenByOthers() && renderer->enabled()) top = std::max(top, renderer->WorldBounds().max.y);
  }
  // Nothing above the feet gives 1.8 m; a top at 3.1 m over feet at 0 is cut to 2.6.
  float height = std::clamp(top > feet ? top - feet : 1.8f, Least, Most);
  QueltMaterialize::Burst(node.position(), height);
  Swap();
  if (player_->avatarUI && !player_->avatarUI->children().empty())
    board_ = player_->avatarUI->children()[0]->Need<Group>();
  for (double began = Clock::RealTime();; co_await NextFrame()) {
    float all = Clamp01(static_cast<float>(Clock::RealTime() - began) / QueltMaterialize::Seconds);
    // At 0.725 s all is 0.5 and built is 0.4 / 0.9 = 0.44, which the smooth curve below turns into
    // a progress of 0.42. The lower edge is read anew each frame, so the effect follows who walks
    // or jumps.
    float built = Clamp01((all - Lead) / (1 - Lead)), low = player_->node().position().y - 0.05f;
    for (const Own<Material>& material : made_) {
      material->Set("_Progress", built * built * (3 - 2 * built));
      material->Set("_MinY", low);
      material->Set("_MaxY", low + height + 0.1f);
    }
    if (board_) board_->SetAlpha(Clamp01((all - 0.55f) / 0.45f));
    if (all >= 1) break;
  }
  Restore();
}

void QueltMaterializeRun::Swap() {
  constexpr int FirstWithHoles = 2450;
  for (Renderer* renderer : Gather()) {
    dressed_.push_back({Ref<Renderer>(renderer), renderer->materials});
    // Every slot gets its own copy, as each carries its own picture and colour; an empty slot
    // becomes the plain body material.
    for (Own<Material>& material : renderer->materials) {
      Own<Material> copy = QueltMaterialize::Body()->Copy();
      if (material) {
        if (Texture* picture = material->picture()) copy->SetPicture(Own<Texture>(picture));
        copy->SetColor(material->color());
        copy->Set("_Cutoff",
                  material->queue() >= FirstWithHoles || material->HasKeyword("_ALPHATEST_ON") ? 0.5f : 0.0f);
      }
      material = copy;
      made_.push_back(copy);
    }
  }
}

void QueltMaterializeRun::Restore() {
  for (Dressed& one : dressed_) {
    // A renderer may be gone since it was dressed. Emptying the list afterwards also makes
    // IsUnderWay false, and a second call finds nothing to put back.
    if (one.renderer) one.renderer->materials = std::move(one.before);
  }
  dressed_.clear();
  made_.clear();
  if (board_) board_->SetAlpha(1);
}
