/*
 * Puts colour and shine on the parts of an element through overrides on its renderers, and swaps
 * materials where overrides aren't enough. Apply turns the properties into a coat, and Wear
 * collects the slots anew if the element has changed, then paints them. Every slot remembers the
 * material that was there before, so Clear can put it back.
 */
#include "app/space/looks/QueltPaint.h"

#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/looks/QueltCladding.h"
#include "app/space/nodes/QueltTraitsExempt.h"
#include "base/PerRun.h"
#include "engine/device/Texture.h"
#include "engine/interface/graphics/SpriteRenderer.h"

namespace {

const PropertyId Gloss("_Smoothness"), Metal("_Metallic"), Reflect("_QueltReflect"), Cover("_QueltCover");

// Models without pictures have their colours at the corners of their mesh.
std::optional<Color> UsualCorner(const Renderer& part, const Material& material) {
  if (!part.mesh() || part.mesh()->colors.empty() || !material.HasKeyword("_CORNER_COLORS")) return {};
  // Sorts a copy, as nth_element changes the order. The middle is taken for each channel by
  // itself, so a few odd corners hardly count: reds of 0.1, 0.1 and 0.9 give 0.1.
  std::vector<Color> corners = part.mesh()->colors;
  Color usual{1, 1, 1};
  for (float Color::* channel : {&Color::r, &Color::g, &Color::b}) {
    const auto middle = corners.begin() + static_cast<std::ptrdiff_t>(corners.size() / 2);
    std::ranges::nth_element(corners, middle, {}, channel);
    usual.*channel = (*middle).*channel;
  }
  return usual;
}

// Replaces a material that can't shine. Elements with the same one share the replacement as long as anybody wears it.
Own<Material> StandInFor(Material& own) {
  struct Pair {
    Ref<Material> own, standIn;
  };
  static PerRun<std::vector<Pair>> known;
  // The list holds no material alive. Pairs that have lost either side go first, so the loop below
  // can rely on both.
  std::erase_if(known.Get(), [](const Pair& pair) { return !pair.own || !pair.standIn; });
  for (const Pair& pair : known.Get()) {
    if (pair.own == &own) return Own<Material>(*pair.standIn);
  }
  auto made = Make<Material>(Shader::Lit(), own.name + " (surface)");
  made->SetColor(own.color());
  if (Texture* picture = own.picture()) made->SetPicture(Own<Texture>(picture));
  known->push_back({own, made});
  return made;
}

}  // namespace

Color QueltPaint::ColourOf(const Renderer& part) {
  const Material* material = part.material();
  if (!material) return {1, 1, 1};
  // The material's colour times that of the usual corner, as a mesh may carry its colours in
  // either.
  return (material->color() * UsualCorner(part, *material).value_or(Color{1, 1, 1})).WithAlpha(1);
}

QueltPaint::Surface QueltPaint::OwnSurface(const Node& element) {
  Surface found;
  const auto reads = [&](const Material* own) {
    if (!own || !own->Has(Gloss)) return false;
    found.gloss = own->GetFloat(Gloss);
    if (own->Has(Metal)) found.metal = own->GetFloat(Metal);
    return true;
  };
  if (const auto* paint = element.Get<QueltPaint>(); paint && !paint->slots_.empty()) {
    std::ranges::find_if(paint->slots_, [&](const Slot& slot) { return reads(slot.own.Get()); });
    return found;
  }
  for (const auto* part : element.AllBelow<MeshRenderer>()) {
    if (reads(part->material())) break;
  }
  return found;
}

void QueltPaint::Apply(Node& element, const QueltElementProps& props) {
  bool wanted = props.painted || props.surfaced;
  // Called even if nothing is wanted, because this also takes off an old cladding.
  Own<Material> clad = QueltCladding::Wear(element, props);
  if (!wanted) {
    if (auto* paint = element.Get<QueltPaint>()) paint->Clear();
    return;
  }
  Coat coat{props.painted, props.surfaced, props.painted ? props.Paint() : Color{}};
  coat.clad = std::move(clad);
  // Without a surface these stay 0, so changes to unused values don't make the coat differ.
  if (props.surfaced) {
    coat.gloss = Clamp01(props.gloss);
    coat.metal = Clamp01(props.metal);
    coat.reflect = Clamp01(props.reflect);
  }
  element.Need<QueltPaint>().Wear(coat);
}

void QueltPaint::Wear(const Coat& coat) {
  bool fresh = Changed();
  if (fresh) Collect();
  // The coat includes the cladding, so one that has finished loading counts as a change and is
  // painted on.
  if (!fresh && coat == coat_) return;
  coat_ = coat;
  for (Slot& slot : slots_) Paint(slot);
}

void QueltPaint::Clear() {
  for (const Slot& slot : slots_) {
    if (!slot.renderer) continue;
    // A material that somebody else has set in the meantime is left alone.
    if (slot.renderer->material(slot.part) == slot.worn.Get())
      slot.renderer->SetMaterial(slot.own, static_cast<size_t>(slot.part));
    slot.renderer->SetOverrides({}, slot.part);
  }
  slots_.clear();
  treeSize_ = 0;
}

bool QueltPaint::Changed() const {
  // Besides nodes that came or went, this notices a renderer that is gone or wears a material not
  // put there by us.
  return treeSize_ != node().TreeSize() || std::ranges::any_of(slots_, [](const Slot& slot) {
           return !slot.renderer || slot.renderer->material(slot.part) != slot.worn.Get();
         });
}

void QueltPaint::Collect() {
  Clear();
  treeSize_ = node().TreeSize();
  for (Renderer* renderer : node().AllBelow<Renderer>()) {
    const auto* exempt = renderer->node().Above<QueltTraitsExempt>();
    // Leaves out sprites, what RuntimeMadeObject::Holds doesn't count to this element, and what
    // lies under an exempt node within it. An exemption from further up doesn't matter here.
    if (As<SpriteRenderer>(*renderer) || !RuntimeMadeObject::Holds(node(), *renderer) ||
        (exempt && exempt->node().IsBelow(node())))
      continue;
    for (int part = 0; part < static_cast<int>(renderer->materials.size()); ++part) {
      const Own<Material>& own = renderer->materials[static_cast<size_t>(part)];
      if (own) slots_.push_back({*renderer, part, own, own});
    }
  }
}

void QueltPaint::Paint(Slot& slot) const {
  bool shines = slot.own->Has(Gloss) || slot.own->Has(Metal);
  slot.worn = coat_.clad ? coat_.clad : coat_.surfaced && !shines ? StandInFor(*slot.own) : slot.own;
  slot.renderer->SetMaterial(slot.worn, static_cast<size_t>(slot.part));
  Overrides values;
  if (const Shader::Property* main = slot.worn->shader().MainColor(); main && coat_.painted) {
    Color colour = coat_.colour;
    // Paint changes the colour but not how transparent the material is.
    colour.a = slot.worn->color().a;
    values.Set(main->id, colour);
    if (const auto corner = UsualCorner(*slot.renderer, *slot.worn)) {
      const float light = 0.2126f * ToLinear(corner->r) + 0.7152f * ToLinear(corner->g) + 0.0722f * ToLinear(corner->b);
      // The darker the usual corner, the larger this gets: a light of 0.25 gives 4. The lower
      // limit holds it at 50 for black corners.
      values.Set(Cover, 1 / std::max(light, 0.02f));
    }
  }
  if (coat_.surfaced) {
    values.Set(Gloss, coat_.gloss);
    values.Set(Metal, coat_.metal);
    values.Set(Reflect, coat_.reflect);
  }
  // Set even when empty, so that nothing of the coat before stays behind.
  slot.renderer->SetOverrides(values, slot.part);
}
