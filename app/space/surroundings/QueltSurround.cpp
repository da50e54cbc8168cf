/*
 * Finds the picture or film in an element, hides the element's flat parts, and shows the picture
 * on a ball or as the scene's sky. Take adds or removes the component as the properties change,
 * and Adopt brings it up to date; OnLateFrame repeats the checks four times a second. All
 * surroundings share one list, from which Choose picks the sky. That one copies its picture into a
 * smaller-and-smaller chain, reads a few pixels back for the ambient light, and hands both to
 * RoomLight.
 */
#include "app/space/surroundings/QueltSurround.h"

#include <bit>

#include "app/interface/focus/EditMode.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditPivotAnchor.h"
#include "app/space/surroundings/RoomLight.h"
#include "engine/device/Device.h"
#include "engine/film/FilmPlayer.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/physics/Collider.h"
#include "engine/render/Blit.h"
#include "engine/scene/Clock.h"

namespace {

const PropertyId Picture("_MainTex"), Tint("_Tint"), Exposure("_Exposure"), Rotation("_Rotation"), Blur("_Blur"),
    Levels("_Levels");

PerRun<std::vector<QueltSurround*>> all;
PerRun<Ref<QueltSurround>> seen;

}  // namespace

// ---- which elements have it

void QueltSurround::HookUp() { QueltElementTraits::Adopted->Listen(&QueltSurround::Take); }

void QueltSurround::Take(QueltElementTraits& element) {
  auto* surround = element.node().Get<QueltSurround>();
  if (element.Props.IsFlat()) {
    if (!surround) return;
    // Find had set the film to loop.
    if (auto* film = element.node().Below<FilmPlayer>()) film->loop = false;
    DestroyNow(*surround);
    // Around the viewer it had nothing that one could bump into.
    auto* thing = element.node().Get<RuntimeMadeObject>();
    if (thing && !element.node().Below<Collider>()) thing->ChildRec().Forget();
    return;
  }
  if (!surround) surround = &element.node().Add<QueltSurround>();
  surround->Adopt();
}

void QueltSurround::OnCreate() { all->push_back(this); }

void QueltSurround::OnDisable() {
  if (*seen == this) Choose();
}

void QueltSurround::OnDestroy() {
  // The list holds plain pointers. This one has to leave it before Choose runs, or it could be
  // picked again.
  std::erase(all.Get(), this);
  if (*seen == this) Choose();
  if (ball_) Destroy(*ball_);
  ShowOwn();
}

RuntimeMadeObject* QueltSurround::element() const { return node().Get<RuntimeMadeObject>(); }

// ---- the sky of the scene

std::vector<QueltSurround*> QueltSurround::Skies() {
  std::vector<QueltSurround*> skies;
  std::ranges::copy_if(all.Get(), std::back_inserter(skies), [](auto* one) { return one->Props().IsSky(); });
  return skies;
}

QueltSurround* QueltSurround::Sky() { return seen->Get(); }

bool QueltSurround::Wants() const {
  // An element that is being deleted or is hidden gives up the sky. Without a RuntimeMadeObject
  // there is nothing to ask, and it may be the sky.
  const RuntimeMadeObject* own = element();
  return Props().IsSky() && ActiveAndEnabled() && !(own && (own->beingDeleted || !own->IsSeen()));
}

// Orders surroundings by values that are the same on every device.
bool QueltSurround::Before(const QueltSurround& other) const {
  const auto id = [](const QueltSurround& one) { return one.element() ? one.element()->objectApiID : ""; };
  const std::string own = id(*this), others = id(other);
  // Shorter ids come first, so that numbers sort by value: "9" before "10", which plain text order
  // would turn round.
  return own.size() != others.size() ? own.size() < others.size() : own < others;
}

void QueltSurround::Choose() {
  QueltSurround* best = nullptr;
  for (QueltSurround* one : all.Get()) {
    // The last in order wins: of "9" and "10", the sky of "10" is seen.
    if (one->Wants() && (!best || best->Before(*one))) best = one;
  }
  if (*seen == best) return;
  *seen = Ref<QueltSurround>(best);
  if (best)
    best->PaintSky();
  else
    RoomLight::Forget(RoomLight::Picture);
}

// ---- what it shows

void QueltSurround::Adopt() {
  HideOwn();
  // Comes before Shape, so that a new ball has its picture from the start.
  Find();
  Shape();
  Choose();
  // Choose paints only when the choice changes. A new tint or turn on the present sky needs this
  // call.
  if (Sky() == this) PaintSky();
}

// Parts that are loaded later are hidden as well. Its makers still get hold of it where it hangs.
void QueltSurround::HideOwn() {
  const bool editing = EditMode::IsOn();
  // Searching the whole tree is costly, so it is done again only when its size or the edit mode
  // has changed.
  if (*treeSize_ == node().TreeSize() && *editing_ == editing) return;
  ShowOwn();
  editing_ = editing;
  treeSize_ = node().TreeSize();
  const auto own = [&](const Component& part) {
    return RuntimeMadeObject::Holds(node(), part) && !part.node().Above<EditExcludeFromBounds>() &&
           !(ball_ && part.node().IsBelow(*ball_));
  };
  std::vector<Renderer*> drawn;
  for (Component* part : node().AllBelow<Component>()) {
    auto* renderer = As<Renderer>(*part);
    // Colliders stay on while editing, so that the element can still be grabbed.
    if (!renderer && !As<Canvas>(*part) && (editing || !As<Collider>(*part))) continue;
    if (!own(*part)) continue;
    off_->emplace_back(*part);
    if (renderer) drawn.push_back(renderer);
  }
  // Marks come after the search, because it passes over parts below a mark: a marked parent would
  // hide its children from it.
  for (Renderer* part : drawn) marks_.emplace_back(part->node().Add<EditExcludeFromBounds>());
  if (auto* anchor = node().Get<EditPivotAnchor>()) anchor->Forget();
}

void QueltSurround::ShowOwn() {
  off_->clear();
  for (const auto& mark : std::exchange(marks_, {})) {
    if (mark) DestroyNow(*mark);
  }
  if (auto* anchor = node().Get<EditPivotAnchor>()) anchor->Forget();
  // Makes the next HideOwn search again.
  treeSize_ = 0;
}

void QueltSurround::Shape() {
  const bool wanted = Props().IsSphere();
  if (wanted == bool(ball_)) return;
  // Ball and sky use different materials in the same field, so a change of shape drops the old
  // one.
  paint_ = nullptr;
  if (!wanted) return DestroyNow(*ball_);
  Node& ball = node().AddChild("QueltPanorama");
  ball_ = ball;
  paint_ = Material::Of("QUELT/Sky/Panorama");
  ball.Add<MeshRenderer>([&](MeshRenderer& shown) {
    shown.SetMesh(Mesh::Sphere());
    shown.SetMaterial(paint_);
    shown.shadows = Shadows::Off;
    shown.receivesShadows = false;
  });
  // The ball has made the tree larger. Taking the new size here keeps HideOwn from starting over
  // because of it.
  treeSize_ = node().TreeSize();
  if (auto* anchor = node().Get<EditPivotAnchor>()) anchor->Forget();
  PaintBall();
}

void QueltSurround::Find() {
  const auto picture = [&]() -> Texture* {
    if (auto* film = node().Below<FilmPlayer>()) {
      film->loop = true;
      if (!film->address.empty() && !film->playing() && !node().Get<QueltElementTraits>()->Halted()) film->Play();
      // A film's picture goes first, then a sprite's, then that of a mesh.
      if (film->target && !film->target->Ended()) return film->target.Get();
    }
    for (const auto* sprite : node().AllBelow<SpriteRenderer>()) {
      if (sprite->sprite() && sprite->sprite()->texture()) return sprite->sprite()->texture();
    }
    for (const auto* part : node().AllBelow<MeshRenderer>()) {
      // The ball wears the source itself and must not be found as its own source.
      if (!(ball_ && part->node().IsBelow(*ball_)) && part->material() && part->material()->picture())
        return part->material()->picture();
    }
    return nullptr;
  };
  Texture* now = picture();
  // A film draws on into the same texture, which this can't notice; OnLateFrame sets fresh_ for
  // that.
  if (source_.Get() == now) return;
  source_ = Ref<Texture>(now);
  fresh_ = true;
  PaintBall();
}

void QueltSurround::PaintBall() {
  if (ball_ && paint_ && source_) paint_->SetPicture(Own<Texture>(source_.Get()));
}

// With all smaller copies, so that it can be blurred and doesn't shimmer.
void QueltSurround::CopySource() {
  constexpr uint32_t Least = 4, Most = 4096;
  constexpr int FewAcross = 16;
  fresh_ = false;
  if (!source_) return;
  // A power of two halves evenly down the chain: 3000 becomes 4096, and 5000 is held at 4096 too.
  // The height is half of it.
  const auto width =
      static_cast<int>(std::clamp(std::bit_ceil(static_cast<uint32_t>(std::max(source_->width(), 1))), Least, Most));
  TargetOptions options;
  options.depth = false;
  if (!few_) few_ = Make<RenderTarget>(FewAcross, FewAcross / 2, options);
  options.wrap = Wraps(Wrap::Repeat, Wrap::Clamp);
  options.mips = true;
  if (!chain_ || chain_->width() != width) chain_ = Make<RenderTarget>(width, width / 2, options);
  Blit(source_.Get(), *chain_);
  // Made from the chain, 16 by 8 pixels are few enough to read back and sum up in Light.
  Blit(chain_.Get(), *few_);
  Device::ReadLater(*few_, {this, &QueltSurround::OnRead});
}

void QueltSurround::OnRead(Pixels& pixels, bool whole) {
  // After a failed read the earlier pixels stay in use.
  if (!whole) return;
  pixels_ = pixels;
  // The answer comes later, when another sky may have been chosen. Painting again passes on the
  // new ambient light.
  if (Sky() == this) PaintSky();
}

void QueltSurround::PaintSky() {
  // A material without a rotation is not one for the sky, and is replaced.
  if (!paint_ || !paint_->Has(Rotation)) paint_ = Material::Of("QUELT/Sky/PanoramicSky");
  if (fresh_) CopySource();
  if (!paint_) return;
  const QueltElementProps& props = Props();
  if (chain_) {
    paint_->Set(Picture, Own<Texture>(chain_));
    paint_->Set(Levels, std::log2(static_cast<float>(chain_->width())));
  }
  paint_->Set(Tint, props.Tint());
  paint_->Set(Exposure, std::max(props.exposure, 0.0f));
  paint_->Set(Rotation, Turned());
  paint_->Set(Blur, Clamp01(props.blur));
  RoomLight::Say(RoomLight::Picture, {.sky = paint_, .ambient = Light()});
}

// Rounding down also brings negative turns into range: -90 becomes -90 + 360 = 270, and 450
// becomes 90.
float QueltSurround::Turned() const { return Props().turn - 360 * std::floor(Props().turn / 360); }

// The light that surfaces get from all sides of it.
std::optional<Harmonics> QueltSurround::Light() const {
  // Until pixels have arrived there is no wish for ambient light, and RoomLight keeps what it has.
  if (pixels_.rgba.empty()) return {};
  const Color tint = Props().Tint();
  const float exposure = std::max(Props().exposure, 0.0f), wide = static_cast<float>(pixels_.width),
              high = static_cast<float>(pixels_.height);
  Harmonics light;
  for (int y = 0; y < pixels_.height; ++y) {
    const float up = ((static_cast<float>(y) + 0.5f) / high - 0.5f) * Pi;
    // Rows towards the poles cover less of the sphere, hence the cosine. At exposure 1 the shares
    // of all pixels add up to about 4 pi.
    const float share = 4 * Pi * exposure * std::cos(up) * Pi / (2 * wide * high);  // of a sphere's 4 pi
    for (int x = 0; x < pixels_.width; ++x) {
      // Turned like the sky itself, so that light comes from where its bright spots are seen.
      const float around = ((static_cast<float>(x) + 0.5f) / wide - 0.5f) * 2 * Pi + Turned() * Pi / 180;
      const uint8_t* pixel = pixels_.At(x, y);
      const auto shine = [share](uint8_t value, float by) {
        return share * ToLinear(Clamp01(static_cast<float>(value) / 255 * by));
      };
      light.Add({std::cos(up) * std::sin(around), std::sin(up), std::cos(up) * std::cos(around)},
                {shine(pixel[0], tint.r), shine(pixel[1], tint.g), shine(pixel[2], tint.b)});
    }
  }
  return light;
}

// ---- as time goes on

void QueltSurround::OnLateFrame() {
  if (Clock::RealTime() < nextCheck_) return;
  nextCheck_ = Clock::RealTime() + CheckSeconds;
  HideOwn();
  Find();
  const RuntimeMadeObject* own = element();
  if (ball_) ball_->SetActive(!own || own->IsSeen());
  // Elements may be hidden or deleted between checks, so the choice is made anew.
  Choose();
  // A ball shows its source directly and needs no copy.
  if (Sky() != this) return;
  fresh_ |= node().Below<FilmPlayer>() != nullptr;  // a film goes on
  if (fresh_) PaintSky();
}
