/*
 * Gives a model the look of a ground and builds the inspector tab that edits it. All of it is kept
 * in the object's element props: surfaced marks the role, and an empty surface means that the
 * thing keeps its own looks. The role table calls CanBeGround, HasIt, Make and Remove, while the
 * tab's rows edit the selected things through Change and read them back on Fill.
 */
#include "app/making/look/GroundRole.h"

#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/EndRow.h"
#include "app/making/inspector/PacedChanges.h"
#include "app/making/library/CreatorMediaPicker.h"
#include "app/making/look/QueltLookGallery.h"
#include "app/making/panels/ObjectKind.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/space/looks/QueltPaint.h"
#include "app/space/looks/SceneLookPresets.h"
#include "base/Numbers.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltNumbers;

namespace {

// The key of the first tile in the gallery. It stands for an empty surface and is never written to
// the props itself.
constexpr std::string_view OwnLook = "own";
constexpr float NewGloss = 0.8f, NewReflect = 0.35f;

QueltElementProps PropsOf(const RuntimeMadeObject& object) { return QueltElementProps::Read(object.CurrentProps()); }

// As a thing shines when it becomes a ground that keeps its own looks.
void Shine(const RuntimeMadeObject& object, QueltElementProps& props) {
  const QueltPaint::Surface own = QueltPaint::OwnSurface(object.node());
  props.metal = own.metal;
  // The gloss is only ever raised: 0.3 becomes 0.8, while 0.9 stays as it is.
  props.gloss = std::max(own.gloss, NewGloss);
}

std::string Metres(float value) { return UI::QueltNumbers::Say(value, "0.0") + " m"; }
std::string Speed(float value) { return UI::QueltNumbers::Say(value, "0.00") + " m/s"; }
std::string Degrees(float value) { return Numbers::Format(std::nearbyint(value)) + "°"; }
std::string Plain(float value) { return UI::QueltNumbers::Say(value, "0.0"); }

}  // namespace

void GroundRole::Register() {
  QueltInspectorTabs::Register<GroundRole>();
  QueltObjectRoles::Register({.id = "ground",
                              .icon = "landscape",
                              .titleKey = "look.role",
                              .lineKey = "look.role.line",
                              .tabId = TabId,
                              .order = 60,
                              .category = "look",
                              .can = &CanBeGround,
                              .has = &HasIt,
                              .make = &Make,
                              .remove = &Remove});
}

bool GroundRole::CanBeGround(const RuntimeMadeObject& object) {
  // Null where the object has no data or data of another type; the test of record comes first
  // below, before it is used.
  const auto* record = dynamic_cast<const TPDocument*>(object.objectData.get());
  const auto kind = KindOf(object);
  const bool isSolid = kind == UI::QueltObjectKinds::Kind::Model || kind == UI::QueltObjectKinds::Kind::Other;
  return record && isSolid && !record->isUnityEnvironement && !PropsOf(object).IsSky();
}

// The flag alone decides. A ground with an empty surface is still a ground, one with its own
// looks.
bool GroundRole::HasIt(const RuntimeMadeObject& object) { return PropsOf(object).surfaced; }

void GroundRole::Make(RuntimeMadeObject& object, Action<bool> done) {
  QueltElementProps props = PropsOf(object);
  // No surface is chosen here. Remove empties it, so a thing that becomes a ground again starts
  // with its own looks.
  props.surfaced = true;
  props.reflect = NewReflect;
  Shine(object, props);
  PacedChanges::Send(object, props.Write(), false);
  done(true);
}

void GroundRole::Remove(RuntimeMadeObject& object) {
  QueltElementProps props = PropsOf(object);
  props.surfaced = false;
  // Gloss, metal, tint and tile sizes stay in the props; only the flag, the surface and the
  // picture are taken back.
  props.surface = props.surfacePicture = "";
  PacedChanges::Send(object, props.Write(), false);
}

// A ground brings its own gloss: grass never shines like glass.
void GroundRole::Wear(const std::string& key) {
  const bool own = key == OwnLook;
  // Asked for the own look too. The gloss of whatever preset comes back is set first and then
  // replaced by Shine, where the thing has an element.
  const GroundPreset& ground = SceneLookPresets::Ground(key);
  Change([&](const Thing& thing, Props& props) {
    props.surface = own ? "" : ground.id;
    // The picture goes with every choice, or the new ground would keep the one laid on before.
    props.surfacePicture = "";
    props.metal = 0;
    props.gloss = ground.gloss;
    if (own && thing.element) Shine(*thing.element, props);
  });
  // The choice changed gloss, metal and picture as well, so the other rows have to read their
  // values again.
  Fill();
}

void GroundRole::AddRows() {
  CreatorUI::Hint(page(), "look.role.hint");
  std::vector<QueltLookGallery::Entry> entries{{std::string(OwnLook), "look.surface.own", ""}};
  for (const GroundPreset& ground : SceneLookPresets::Grounds())
    entries.push_back({ground.id, ground.labelKey, "SceneLook/Thumb/ground_" + ground.id});
  QueltLookGallery& gallery =
      QueltLookGallery::Build(page(), entries, {.cell = {72, 66}, .picture = 42}, {this, &GroundRole::Wear});
  // The gallery does not mark a tile by itself. Each fill does it, with an empty surface turned
  // back into the key of the first tile.
  OnFill([this, &gallery] { gallery.Choose(props().surface.empty() ? OwnLook : props().surface); });
  AddPicture();
  Paint("look.tint", {[](const Thing& thing) { return QueltElementProps::Read(thing.props.surfaceTint, {1, 1, 1}); },
                      [this](Color colour, bool paced) {
                        Change([&](const Thing&, Props& props) { props.surfaceTint = Props::Written(colour); }, paced);
                      }});
  // Without a setting, the ground keeps its own size of tiles.
  const auto tile = [](const Thing& thing) {
    return thing.props.surfaceTile > 0 ? thing.props.surfaceTile
                                       : SceneLookPresets::Ground(thing.props.surface).tileMetres;
  };
  // Only the reading of these two is replaced below, so that a slider shows the size in effect
  // while nothing is set. Writing stays as Of made it.
  Value<float> across = Of(&Props::surfaceTile), along = Of(&Props::surfaceTileY);
  across.read = tile;
  along.read = [tile](const Thing& thing) {
    // With no length set, the width counts: 2 m across gives 2 m along. With neither set, both
    // show the preset's size.
    return thing.props.surfaceTileY > 0 ? thing.props.surfaceTileY : tile(thing);
  };
  Slide("look.ground.tileX", 0.25f, 30, &Metres, across, "look.ground.tile.tip");
  Slide("look.ground.tileY", 0.25f, 30, &Metres, along, "look.ground.tile.tip");
  AddWater();
  Slide("look.gloss", 0, 1, &QueltNumbers::Percent, Of(&Props::gloss), "look.gloss.tip");
  Slide("look.metal", 0, 1, &QueltNumbers::Percent, Of(&Props::metal), "look.metal.tip");
  Slide("look.reflect", 0, 1, &QueltNumbers::Percent, Of(&Props::reflect), "look.reflect.tip");
  EndRow(page(), "look.role.remove", "delete", {this, [this] {
                                                  // Works on all the selected things and skips those
                                                  // whose element is gone.
                                                  for (const Thing& thing : things()) {
                                                    if (thing.element) Remove(*thing.element);
                                                  }
                                                }});
}

void GroundRole::AddPicture() {
  // Serves both buttons: a link lays a picture, an empty one takes it off. The Fill afterwards
  // lets the clear button come and go.
  const auto lay = [this](const std::string& link) {
    Change([&](const Thing&, Props& props) { props.surfacePicture = link; });
    Fill();
  };
  Box& row = CreatorUI::Row(page(), "Picture", 6, 38);
  row.node().Get<RowLayout>()->SetExpand(true, false);
  Factory::FillWidth(CreatorUI::Button(
      row, "look.ground.picture", ButtonVariant::Secondary, "image",
      {this,
       [this, lay] {
         // lay is copied into the callback, because the choice is made long after AddPicture has
         // returned.
         CreatorMediaPicker::Pick("IMG", {this, [lay](const std::string& link, const std::string&) { lay(link); }});
       }},
      ControlSize::Small, "look.ground.picture.tip"));
  QueltButton& clear = CreatorUI::Button(row, "look.ground.pictureClear", ButtonVariant::Ghost, "close",
                                         {this, [lay] { lay(""); }}, ControlSize::Small);
  Factory::FillWidth(clear);
  Only(clear.node(), [this] { return !props().surfacePicture.empty(); });
}

void GroundRole::AddWater() {
  // The thing's own look has an empty surface and never counts as water, so that case is settled
  // before a preset is asked for.
  const auto flows = [this] { return !props().surface.empty() && SceneLookPresets::Ground(props().surface).Moves(); };
  Only(CreatorUI::Overline(page(), "look.water").node(), flows);
  // Turn gives back the switch. Its parent is what gets hidden, so that the switch does not leave
  // the rest of its row behind.
  Only(*Turn("look.water.animate", Of(&Props::surfaceFlowOn), "look.water.animate.hint").node().parent(), flows);
  Value<float> speed = Of(&Props::surfaceFlow), ripple = Of(&Props::surfaceRipple);
  speed.read = [](const Thing& thing) {
    // Here 0 is a real setting, water that stands still, so only a negative value falls back to
    // the preset. For tiles, 0 already means unset.
    return thing.props.surfaceFlow >= 0 ? thing.props.surfaceFlow
                                        : SceneLookPresets::Ground(thing.props.surface).FlowMetres();
  };
  ripple.read = [](const Thing& thing) { return thing.props.surfaceRipple >= 0 ? thing.props.surfaceRipple : 1; };
  Only(Slide("look.water.speed", 0, 3, &Speed, speed), flows);
  Only(Slide("look.water.direction", 0, 360, &Degrees, Of(&Props::surfaceFlowDir)), flows);
  Only(Slide("look.water.ripple", 0, 2, &Plain, ripple), flows);
}

}  // namespace Quelt::Creator
