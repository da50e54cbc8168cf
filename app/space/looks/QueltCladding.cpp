/*
 * Gives an element its own copy of a ground material and adjusts picture, tint, tiling and flow on
 * it. Wear is the way in: Take starts loading when the ground changes, and Show applies the
 * properties to what has been loaded. Loading ends later and doesn't call Show, so the new ground
 * gets its settings at the next Wear.
 */
#include "app/space/looks/QueltCladding.h"

#include "app/backend/client/ApiConnection.h"
#include "engine/render/Blit.h"
#include "engine/scene/AskWhileWanted.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Node.h"

namespace {

constexpr float ShortestTile = 0.05f;  // metres
const PropertyId Picture("_BaseMap"), Bump("_BumpScale");

Task<Own<Sprite>> Fetch(std::string picture) {
  auto* backend = ApiConnection::Instance.Get();
  co_return backend ? (co_await backend->getImageFromURL(picture)).OrDefault() : nullptr;
}

}  // namespace

Own<Material> QueltCladding::Wear(Node& element, const QueltElementProps& props) {
  std::string ground = !props.surfaced ? "" : props.surface;
  // A picture without a ground still needs a material to lie on.
  if (props.surfaced && ground.empty() && !props.surfacePicture.empty()) ground = "studio";
  auto* cladding = element.Get<QueltCladding>();
  if (ground.empty()) {
    if (cladding) DestroyNow(*cladding);
    return nullptr;
  }
  if (!cladding) cladding = &element.Add<QueltCladding>();
  cladding->Take(ground);
  cladding->Show({props.surfacePicture, props.surfaceTint, props.surfaceTile, props.surfaceTileY, props.surfaceFlow,
                  props.surfaceFlowDir, props.surfaceRipple, props.surfaceFlowOn});
  return cladding->clad_;
}

void QueltCladding::Take(const std::string& ground) {
  if (std::exchange(ground_, ground) != ground) Load(ground).Forget();
}

// Until it is here, the one before stays.
Task<> QueltCladding::Load(std::string ground) {
  const Own<Material> made = co_await SceneLookPresets::GroundMaterial(ground);
  // While this waited, the component may have ended or another ground been chosen; a late result
  // must not replace the newer one.
  if (Ended() || !made || ground != ground_) co_return;
  // A copy, since tint and tiling are set on it for this element alone. Its first picture and
  // colour are kept to go back to.
  clad_ = made->Copy();
  ownPicture_ = Own<Texture>(clad_->GetTexture(Picture));
  ownColour_ = clad_->color();
  fresh_ = true;
}

Task<> QueltCladding::Lay(std::string picture) {
  const auto wanted = [&] { return !Ended() && clad_ && cut_.picture == picture; };
  const Own<Sprite> sprite = co_await AskWhileWanted([&] { return Fetch(picture); }, wanted);
  if (!sprite || !wanted()) co_return;
  // Others show the same picture, and theirs doesn't repeat.
  Texture& shown = *sprite->texture();
  TargetOptions options;
  options.wrap = Wrap::Repeat;
  options.mips = true;
  options.depth = false;
  auto copy = Make<RenderTarget>(shown.width(), shown.height(), options);
  Blit(&shown, *copy);
  copy->UpdateMips();
  clad_->Set(Picture, Own<Texture>(copy));
}

void QueltCladding::Show(const Cut& cut) {
  // A newly loaded material has none of the settings yet, so it gets them even if the properties
  // are the same.
  if (!clad_ || (!fresh_ && cut == cut_)) return;
  const bool other = fresh_ || cut.picture != cut_.picture;
  fresh_ = false;
  // Must be set before Lay starts, which gives up when its picture isn't the one in here.
  cut_ = cut;
  const GroundPreset& ground = SceneLookPresets::Ground(ground_);
  if (other && cut.picture.empty()) clad_->Set(Picture, ownPicture_);
  if (other && !cut.picture.empty()) Lay(cut.picture).Forget();
  clad_->SetColor(cut.tint.empty() ? ownColour_ : QueltElementProps::Read(cut.tint, ownColour_));
  // A tile of 0 or less means the size of the ground, and for the second side the same as the
  // first. The lower limit also keeps the divisions below from zero.
  const float across = std::max(cut.tile > 0 ? cut.tile : ground.tileMetres, ShortestTile),
              along = std::max(cut.tileAlong > 0 ? cut.tileAlong : across, ShortestTile);
  // A negative flow stands for the ground's own speed, while 0 stands still.
  const float speed = !ground.Moves() || !cut.flowOn ? 0 : cut.flow < 0 ? ground.FlowMetres() : cut.flow;
  const float way = cut.flowDir * Pi / 180;
  // From metres to pictures a second: 0.5 m/s across a tile of 2 m moves it by 0.25.
  flows_ = {speed * std::cos(way) / across, speed * std::sin(way) / along};
  clad_->SetTiling(Picture, {1 / across, 1 / along}, flowed_);
  const bool plain = !cut.picture.empty();  // a picture has no relief
  clad_->Set(Bump, plain ? 0 : ground.Moves() && cut.ripple >= 0 ? cut.ripple : 1);
  SetEnabled(speed != 0);
}

void QueltCladding::OnFrame() {
  const auto on = [](float at, float by) {
    at += by * static_cast<float>(Clock::Delta());
    // Keeps the fraction, which looks the same on a repeating picture and doesn't grow with time:
    // 1.1 becomes 0.1, and -0.1 becomes 0.9.
    return at - std::floor(at);
  };
  flowed_ = {on(flowed_.x, flows_.x), on(flowed_.y, flows_.y)};
  if (clad_) clad_->SetTiling(Picture, clad_->Tiling(Picture), flowed_);
}
