/*
 * Loads or copies one model into a spot of its own far from the others, strips it down to what can
 * be seen, and photographs it into a render target. Each way of loading goes through Raise,
 * Measure and Open; only after Open are there a camera and a light, and Draw and DrawFrom do
 * nothing before that. The camera and light stay switched off and work just inside Render, because
 * stages share one layer. Dispose may come while a load is still waiting, so the loads look at
 * root_ after each wait.
 */
#include "app/making/library/preview/QueltModelStage.h"

#include <set>

#include "app/files/models/GlbScenes.h"
#include "app/files/pictures/MemoryOptimizer.h"
#include "app/making/library/preview/QueltEnvironmentViews.h"
#include "app/people/avatars/QueltBlobShadow.h"
#include "app/space/looks/CanvasCopies.h"
#include "base/Log.h"
#include "base/data/Files.h"
#include "engine/device/RenderTarget.h"
#include "engine/interface/canvas/Seen.h"
#include "engine/physics/Collider.h"
#include "engine/render/Environment.h"
#include "engine/render/LineRenderer.h"
#include "engine/render/LitAlone.h"

using QUELT::GlbTools::GlbColliders, QUELT::GlbTools::GlbScenes;

namespace {

// The third stage, in slot 2, stands 800 metres to the right of Away.
constexpr float Apart = 400;  // metres between two stages
constexpr uint32_t OwnLayer = 1u << QueltModelStage::StageLayer;
// The one metre cube that stands in where a model has no size to measure.
const Bounds Unit{One * -0.5f, One * 0.5f};

// From where photographers put it.
Harmonics UsualLight() {
  Harmonics soft = Harmonics::Even({0.62f, 0.64f, 0.68f});
  soft.Add(Quaternion::Euler({-12, -34, 0}) * -Forward, Vector3{0.95f, 0.97f, 1} * 1.4f);
  return soft;
}

// A model in a preview does nothing by itself.
void Tame(Node& node, bool words = false) {
  // Goes backwards because DestroyNow takes entries out of the list, which would make a forward
  // loop skip some.
  for (size_t i = node.components().size(); i-- > 0;) {
    Component& one = *node.components()[i];
    const bool stays = As<Renderer>(one) || As<Collider>(one) || As<ClipPlayer>(one);
    // Drawn canvas text and pictures stay only if words is set; the copy of a standing thing asks
    // for that.
    if (!stays && !(words && CanvasCopies::Draws(one))) DestroyNow(one);
  }
  for (Node* child : node.children()) Tame(*child, words);
}

}  // namespace

// ---- loading

Node& QueltModelStage::Raise() {
  // Takes the first free slot, or adds one at the end. The slot's number sets the origin, so two
  // living stages don't stand in each other's picture.
  auto& taken = places.Get();
  auto place = std::ranges::find_if(taken, [](const auto& one) { return !one; });
  if (place == taken.end()) place = taken.emplace(place);
  *place = Ref<QueltModelStage>(this);
  origin_ = Away + Right * (Apart * static_cast<float>(place - taken.begin()));
  root_ = Scenes::Kept().Add("QueltModelStage");
  root_->SetPosition(origin_);
  holder_ = root_->AddChild("Model");
  return *holder_;
}

Task<bool> QueltModelStage::Load(std::string path, int width, int height) {
  if (path.empty() || !Files::Exists(path)) co_return false;
  Raise();
  model_ = Model::Load(path, {.uniqueNames = true, .pictures = MemoryOptimizer::ModelPictures()});
  co_await model_->task();
  // Dispose may have destroyed the root during the wait, and then there is nothing left to fill.
  if (!root_) co_return false;
  if (!model_->problem.empty()) {
    Log::Warning("[QueltModelStage] " + path + " did not load: " + model_->problem);
    co_return false;
  }
  Ref<Node> placed = co_await GlbScenes::InstantiateAsync(model_, holder_, true);
  if (!root_ || !placed) co_return false;
  // Runs while the model is still hidden, and before Measure, so that walls which won't be seen
  // don't make the box larger.
  Walls();
  placed->SetActive(true);
  Motions();
  Measure();
  Count(path);
  // Comes last because it puts the layer on everything below the root, and what is added later
  // wouldn't get it.
  Open(width, height);
  co_return true;
}

Task<bool> QueltModelStage::LoadAddressable(std::string key, int width, int height) {
  if (key.empty()) co_return false;
  Raise();
  loaded_ = Contents::Load<Node>(key);
  co_await loaded_->task();
  if (!root_) co_return false;
  const Node* pattern = loaded_->Get<Node>();
  if (!pattern) {
    Log::Warning("[QueltModelStage] " + key + " did not load: " + loaded_->problem);
    co_return false;
  }
  // Hidden until Tame is through, so the copy's own components don't start working first.
  Node& placed = pattern->CopyHidden(holder_.Get());
  placed.SetLocalPosition({});
  // The views have to be looked up before the colliders, as they decide whether those are kept.
  for (Node* view : QueltEnvironmentViews::Find(&placed)) views_.emplace_back(view);
  for (Collider* collider : placed.AllBelow<Collider>()) {
    // Without views nobody walks in it, so all colliders go. With views the solid ones stay and
    // only triggers go.
    if (views_.empty() || collider->trigger()) DestroyNow(*collider);
  }
  Tame(placed);
  placed.SetActive(true);
  Motions();
  Measure();
  Count({});
  Open(width, height);
  co_return true;
}

bool QueltModelStage::Load(Shape shape, int width, int height) {
  Raise().AddChild("Shape").Add<MeshRenderer>([shape](MeshRenderer& made) {
    made.SetMesh(shape == Shape::Sphere ? Mesh::Sphere() : shape == Shape::Capsule ? Mesh::Capsule() : Mesh::Box());
    made.SetMaterial(Material::Of("Standard/Lit"));
  });
  Measure();
  Count({});
  Open(width, height);
  return true;
}

// Ends the film after the root, whose camera draws into it, and lets go of the loaded content
// after the copy made from it.
void QueltModelStage::Dispose() {
  views_.clear();
  clips_.clear();
  model_ = nullptr;
  if (root_) DestroyNow(*root_);
  if (film_) film_->End();
  film_ = nullptr;
  loaded_ = nullptr;
  ready_ = false;
  for (Ref<QueltModelStage>& one : places.Get()) {
    // The slot is emptied, not taken out, because the places of the stages after it were worked
    // out from their slot numbers.
    if (one == this) one = nullptr;
  }
}

// ---- what it is

// A large place is walked through: what stops people there stays, unseen.
void QueltModelStage::Walls() {
  for (Node* view : QueltEnvironmentViews::Find(holder_.Get())) views_.emplace_back(view);
  // A model without views is only looked at from outside and needs no colliders at all.
  if (views_.empty()) return GlbColliders::Remove(holder_.Get());
  for (Node* wall : GlbColliders::Find(holder_.Get())) {
    auto* seen = wall->Get<MeshRenderer>();
    if (!seen) continue;
    if (const Own<Mesh> mesh = seen->mesh())
      wall->Add<Collider>([&](Collider& made) { made.SetMesh(mesh->Solid(), false); });
    // The wall's mesh lives on in the collider; only its drawing is removed.
    DestroyNow(*seen);
  }
}

bool QueltModelStage::Load(const Node& standing, int width, int height) {
  Node& placed = standing.CopyHidden(&Raise());
  // The root isn't scaled, so the world scale as local scale keeps the thing as large as where it
  // stood.
  placed.SetLocalPose({}, {}, standing.worldScale());
  for (Collider* collider : placed.AllBelow<Collider>()) DestroyNow(*collider);
  Tame(placed, true);
  placed.SetActive(true);
  Measure();
  Open(width, height);
  return true;
}

// Colours in a render target are multiplied by alpha; in files they aren't.
Pixels QueltModelStage::Taken() const {
  Pixels picture = Device::Read(*film_);
  for (size_t at = 0; at < picture.rgba.size(); at += 4) {
    const int alpha = picture.rgba[at + 3];
    // Half clear pixels are divided by their alpha: 64 at alpha 128 becomes 64 * 255 / 128 = 127.
    // Alpha 0 would divide by zero and 255 changes nothing, so both are skipped; the min keeps
    // rounding from passing 255.
    for (size_t part = at; alpha > 0 && alpha < 255 && part < at + 3; ++part)
      picture.rgba[part] = static_cast<uint8_t>(std::min(picture.rgba[part] * 255 / alpha, 255));
  }
  return picture;
}

void QueltModelStage::Motions() {
  motion_ = holder_->Below<ClipPlayer>();
  if (!motion_) return;
  motion_->playOnStart = false;
  motion_->Stop();
  for (const Own<AnimationClip>& clip : motion_->Clips()) {
    // Clips without length and the one named as rest don't count as motions. If none is left,
    // motion_ becomes null, so a set motion_ means there is something to play.
    if (clip && clip->length > 0 && clip->name != "00_Rest") clips_.push_back(clip);
  }
  if (clips_.empty())
    motion_ = nullptr;
  else
    motion_->defaultClip = clips_.front();
}

void QueltModelStage::Measure() {
  Bounds all;
  for (Renderer* part : holder_->AllBelow<Renderer>()) {
    // In a place with views, parts named "Ground..." are left out, or a wide floor would make
    // everything on it look small.
    const bool ground = !views_.empty() && part->node().name.starts_with("Ground");
    if (!ground && !As<LineRenderer>(*part)) all.Add(part->WorldBounds());
  }
  // Kept relative to the origin; Draw adds the origin again. A model with nothing to draw gets the
  // unit cube.
  box_ = all.Empty() ? Unit : Bounds{all.min - origin_, all.max - origin_};
  // Below a centimetre across the camera would have to stand almost inside it, so a metre around
  // the same centre is used.
  if (box_.size().Length() < 0.01f) box_ = {box_.center() + Unit.min, box_.center() + Unit.max};
}

void QueltModelStage::Count(const std::string& path) {
  std::set<const Object*> meshes, materials;
  for (Renderer* part : holder_->AllBelow<Renderer>()) {
    for (const Own<Material>& material : part->materials) {
      if (material) materials.insert(material.Get());
    }
    const Mesh* mesh = part->mesh().Get();
    // A shared mesh counts once: four chairs with the same 500 vertices add 500, not 2000.
    // Materials are gathered before this, since copies may differ in them.
    if (!mesh || !meshes.insert(mesh).second) continue;
    facts_.Vertices += static_cast<int>(mesh->positions.size());
    facts_.Triangles += mesh->TriangleCount();
  }
  facts_.Meshes = static_cast<int>(meshes.size());
  facts_.Materials = static_cast<int>(materials.size());
  facts_.Bytes = path.empty() ? 0 : static_cast<int64_t>(Files::Size(path));
}

// ---- photographing it

void QueltModelStage::Resize(int width, int height) {
  width = std::max(width, 1);
  height = std::max(height, 1);
  // An unchanged size keeps the film, so this can be called often.
  if (film_ && film_->width() == width && film_->height() == height) return;
  if (film_) film_->End();
  TargetOptions options;
  options.samples = 2;
  film_ = Make<RenderTarget>(width, height, options);
  film_->name = "QueltModelFilm";
  // Open calls this before there is a camera and then gives it the film itself.
  if (!eye_) return;
  eye_->aspect = static_cast<float>(width) / static_cast<float>(height);
  eye_->SetTarget(film_);
}

void QueltModelStage::Open(int width, int height) {
  Resize(width, height);
  eye_ = root_->AddChild("Eye").Add<Camera>([&](Camera& made) {
    // Switched off so that the engine doesn't draw it by itself; Render calls it when a picture is
    // wanted.
    made.SetEnabled(false);
    made.layers = OwnLayer;
    made.clear = Camera::Clear::Color;
    made.background = {0, 0, 0, 0};
    made.fieldOfView = 32;
    made.aspect = static_cast<float>(width) / static_cast<float>(std::max(height, 1));
    made.drawsFog = made.drawsShadows = false;
    made.SetTarget(film_);
  });
  // Between two photographs it is out: another stage may stand in the same layer.
  key_ = root_->AddChild("Key").Add<Light>([](Light& made) {
    made.SetEnabled(false);
    made.kind = Light::Kind::Sun;
    made.intensity = 1.15f;
    made.layers = OwnLayer;
  });
  SetLight(Quaternion::Euler({38, 152, 0}) * Forward, UsualLight());
  root_->SetLayers(StageLayer);
  ready_ = true;
  const TargetScope empty(*film_);  // some show it before it is drawn
  Device::Clear(eye_->background);
}

void QueltModelStage::Stand() {
  constexpr float Beyond = 1.5f, Above = 0.002f;  // the disc fades towards its edge
  Node& shade = root_->AddChild("Shade");
  const Vector3 size = box_.size();
  // Raised by a five-hundredth of the height, so the disc doesn't flicker against a floor of the
  // model at the same level.
  QueltBlobShadow::Lay(shade, origin_ + Vector3{box_.center().x, box_.min.y + Above * size.y, box_.center().z});
  // A footprint of 2 by 1 metres gets a shade of 3 by 1.5.
  shade.SetLocalScale({size.x * Beyond, size.z * Beyond, 1});
  shade.SetLayers(StageLayer);
}

void QueltModelStage::SetLight(Vector3 shines, const Harmonics& soft) {
  key_->node().SetRotation(Quaternion::Looking(shines));
  soft_ = soft;
}

bool QueltModelStage::IsSeen() const { return !shownIn || ::IsSeen(*shownIn); }

void QueltModelStage::Render() {
  if (!IsSeen()) return;
  key_->SetEnabled(true);
  {
    // The braces end this light before the key is switched off, so the usual lighting is back as
    // soon as the picture is taken.
    const LitAlone light(OwnLayer, soft_, key_.Get());
    eye_->Render();
  }
  key_->SetEnabled(false);
}

// How far away a camera that is turned so sees all of the box.
float QueltModelStage::Fit(Quaternion turn) const {
  // Half the view's height and width at a distance of one. At 32 degrees and aspect 1 both are
  // about 0.287.
  const float high = std::tan(eye_->fieldOfView * ToRadians / 2), wide = high * std::max(eye_->aspect, 0.01f);
  const Quaternion back = turn.Inverse();
  const Vector3 half = box_.size() * 0.5f;
  float distance = 0.05f;
  for (float x : {-half.x, half.x}) {
    for (float y : {-half.y, half.y}) {
      for (float z : {-half.z, half.z}) {
        const Vector3 corner = back * Vector3{x, y, z};
        // A corner nearer to the camera has a negative z and needs more distance. For a cube of
        // one metre seen straight on, 0.5 / 0.287 + 0.5 is about 2.24.
        distance = std::max({distance, std::abs(corner.x) / wide - corner.z, std::abs(corner.y) / high - corner.z});
      }
    }
  }
  return distance;
}

void QueltModelStage::Draw(float yaw, float pitch, float zoom) {
  if (!eye_) return;
  const Quaternion turn = Quaternion::Euler({pitch, yaw, 0});
  // A larger zoom value means farther away: 0.25 is a quarter of the fitting distance, 4 is four
  // times it.
  const float away = std::max(Fit(turn) * Margin * std::clamp(zoom, 0.25f, 4.0f), 0.05f);
  const float reach = std::max(box_.size().Length() / 2, 0.001f);
  eye_->node().SetPosition(origin_ + box_.center() - turn * Forward * away);
  eye_->node().SetRotation(turn);
  // Reach is half the box's diagonal, so near and far enclose the box however it is turned. A unit
  // cube seen from 3 metres gets about 1.27 to 6.46.
  eye_->near = std::max(away - 2 * reach, 0.01f);
  eye_->far = away + reach * (Sky ? 12 : 4);
  if (Sky) eye_->background = SkyColour;
  Render();
}

void QueltModelStage::DrawFrom(Vector3 position, Quaternion rotation, float field, const Color& background) {
  if (!eye_) return;
  // Background and field of view are only borrowed and put back after the picture, since Draw
  // works out its distance from the usual field.
  const Color before = std::exchange(eye_->background, background);
  const float usual = std::exchange(eye_->fieldOfView, field);
  // Taken as a place in the world, without adding the origin, unlike the box that Draw goes by.
  eye_->node().SetPosition(position);
  eye_->node().SetRotation(rotation);
  eye_->near = 0.06f;
  eye_->far = std::max(400.0f, 3 * box_.size().Length());
  Render();
  eye_->background = before;
  eye_->fieldOfView = usual;
}
