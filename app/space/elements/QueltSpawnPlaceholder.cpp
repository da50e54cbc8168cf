/*
 * Stands a turning cube and a percentage on an element that has nothing to show yet, and takes
 * both away once something of it is drawn. OnStart builds the two child nodes; OnLateFrame places
 * them and, every CheckSeconds, refreshes the number and asks DrawsSomething whether the wait is
 * over. The cube carries EditExcludeFromBounds, which DrawsSomething skips, so that the
 * placeholder is not mistaken for content.
 */
#include "app/space/elements/QueltSpawnPlaceholder.h"

#include "app/files/downloads/CacheSystem.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditBounds.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Clock.h"

namespace {

// The first call builds the material and later ones hand it out again, so the accent colour is
// read just at that moment.
const Own<Material>& Paint() {
  static PerRun<Own<Material>> shared;
  if (!shared.Get()) {
    shared = Material::Of(QueltSpawnPlaceholder::ShaderPath);
    Color accent = Quelt::UI::QueltThemes::Current()->palette.accent;
    accent.a = 0.28f;
    shared.Get()->SetColor(accent);
  }
  return shared;
}

}  // namespace

// Its file may be tried again after it was missing.
void QueltSpawnPlaceholder::Show(Node& element) { element.Need<QueltSpawnPlaceholder>().isMissing_ = false; }

void QueltSpawnPlaceholder::ShowMissing(Node& element) {
  element.Add<QueltSpawnPlaceholder>([](QueltSpawnPlaceholder& shown) { shown.isMissing_ = true; });
}

void QueltSpawnPlaceholder::Hide(Node& element) {
  if (auto* shown = element.Get<QueltSpawnPlaceholder>()) Destroy(*shown);
}

// A placeholder marked as missing doesn't count, since its element has nothing more to wait for.
bool QueltSpawnPlaceholder::Waits(const Node& element) {
  return std::ranges::any_of(
      Present(), [&](const QueltSpawnPlaceholder* one) { return &one->node() == &element && !one->isMissing_; });
}

// An element that only has room for something, such as a frame without its picture, draws nothing.
bool QueltSpawnPlaceholder::DrawsSomething() const {
  return std::ranges::any_of(node().AllBelow<Renderer>(), [](const Renderer* part) {
    return part->mesh() && !part->node().Get<EditExcludeFromBounds>();
  });
}

void QueltSpawnPlaceholder::OnStart() {
  // This leaves block_ and readout_ empty, which is why the other methods test them before use.
  if (DrawsSomething()) return Destroy(*this);
  shownAt_ = Clock::RealTime();
  Node& block = node().AddChild("SpawnPlaceholder");
  block.Add<EditExcludeFromBounds>();
  block.Add<MeshRenderer>([](MeshRenderer& cube) {
    cube.SetMesh(Mesh::Box());
    cube.SetMaterial(Paint());
    cube.shadows = Shadows::Off;
    cube.receivesShadows = false;
  });
  *block_ = Ref<Node>(block);
  Node& label = node().AddChild("SpawnPercent");
  label.Add<EditExcludeFromBounds>();
  ElementText& words = ElementText::Build(label);
  words.SetSize(5);
  words.SetColor(Quelt::UI::QueltThemes::Current()->palette.accent);
  *readout_ = Ref<ElementText>(words);
  Place();
}

void QueltSpawnPlaceholder::OnLateFrame() {
  if (!*block_) return;
  Place();
  if (Clock::RealTime() < nextCheck_) return;
  // DrawsSomething walks all renderers below the element, so it runs about five times a second and
  // not with each frame.
  nextCheck_ = Clock::RealTime() + CheckSeconds;
  Count();
  if (DrawsSomething()) Destroy(*this);
}

// As large and as high for everybody, whatever the size of the element. It breathes.
void QueltSpawnPlaceholder::Place() {
  const auto* element = node().Get<RuntimeMadeObject>();
  const bool seen = !element || element->IsSeen();  // nothing stands for what is hidden
  (*block_)->SetActive(seen);
  if (*readout_) (*readout_)->node().parent()->SetActive(seen);
  const Vector3 scale = node().worldScale();
  // The nodes hang under the element, so its scale is divided out: at scale 2 the factor is 0.5,
  // and the cube is still 0.32 wide in the world. The floor of 1e-4 avoids a division by zero on a
  // flattened element.
  const Vector3 one{1 / std::max(std::abs(scale.x), 1e-4f), 1 / std::max(std::abs(scale.y), 1e-4f),
                    1 / std::max(std::abs(scale.z), 1e-4f)};
  // A missing file gives 0, and with it an angle of 0 and a breath of 1, so the cube stands still.
  const double since = isMissing_ ? 0 : Clock::RealTime() - shownAt_;
  const float breath = 1 + 0.06f * static_cast<float>(std::sin(3.2 * since));
  (*block_)->SetLocalPose(Up * (Lift * one.y), Quaternion::Around(Up, static_cast<float>(std::fmod(since * Turn, 360))),
                          one * (Metres * breath));
  if (!*readout_) return;
  Node& label = *(*readout_)->node().parent();
  label.SetLocalPose(Up * ((Lift + Metres * 0.85f) * one.y), {}, one * 0.1f);
  if (Camera* eye = Camera::Main()) label.SetRotation(eye->node().rotation());
}

void QueltSpawnPlaceholder::Count() {
  auto* element = node().Get<RuntimeMadeObject>();
  CacheSystem* files = CacheSystem::Instance.Get();
  // A share of -1 means that no progress is known, and the label is then left blank.
  const float share = element && files ? files->progressOf(element->spawnedLink) : -1;
  if (*readout_) (*readout_)->SetText(share < 0 ? "" : Quelt::UI::QueltNumbers::Percent(share));
}

void QueltSpawnPlaceholder::OnDestroy() {
  if (*block_) Destroy(**block_);
  // The text sits below the label node, so its parent has to go for the whole label to vanish.
  if (*readout_) Destroy(*(*readout_)->node().parent());
}
