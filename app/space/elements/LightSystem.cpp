/*
 * Carries changes to a lamp from the room to the `Light` below this node and to the element's
 * `Lumiere` record. OnCreate registers one call for each setting; a handler first sets the light,
 * if there is one, then writes the same value into the record through `Author`. OnFrame shows
 * changing colours on the light alone, so the record keeps the colour to return to. The static
 * functions turn the place of a lamp's foot into that of its light and back, and number the types
 * for the room.
 */
#include "app/space/elements/LightSystem.h"

#include "app/interface/kit/QueltTheme.h"
#include "app/network/Multiplayer.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Numbers.h"
#include "base/Text.h"

namespace {

struct Type {
  std::string_view name;
  Light::Kind kind;
};
// The index into this table is the number that ChangeType receives and TypeOf returns, so the
// order must stay the same for everybody in a room. PointLight and RectAreaLight are both shown as
// a lamp, yet keep different numbers because the record stores the name.
constexpr Type Types[] = {{"DirectionalLight", Light::Kind::Sun},
                          {"SpotLight", Light::Kind::Spot},
                          {"PointLight", Light::Kind::Lamp},
                          {"RectAreaLight", Light::Kind::Lamp}};

// From the foot of a lamp to its light.
Vector3 Offset(std::string_view type, const Quaternion& rotation, Vector3 scale) {
  struct Lamp {
    std::string_view type;
    Vector3 light;
  };
  static constexpr Lamp Lamps[] = {{"spotlight", {-2.657f, 4.71f, -0.01f}},  // a street lamp
                                   {"pointlight", {0, 3.572f, 0}},           // one of a park
                                   {"rectarealight", {0, 0.1f, 0}}};         // a bulb
  // Case doesn't matter here, unlike in TypeOf. The offset is scaled along the lamp's own axes
  // first and turned afterwards. A type that isn't in the table, such as DirectionalLight, has no
  // offset, so its foot and its light are one place.
  const std::string known = Text::Lower(type);
  for (const Lamp& lamp : Lamps) {
    if (lamp.type == known)
      return rotation * Vector3{lamp.light.x * scale.x, lamp.light.y * scale.y, lamp.light.z * scale.z};
  }
  return {};
}

}  // namespace

// An unturned PointLight of scale 2 saved at height 0 has its light at 7.144 in the room.
// RoomToRecord undoes this only with the same type, rotation and scale.
Vector3 LightSystem::RecordToRoom(std::string_view type, Vector3 saved, const Quaternion& rotation, Vector3 scale) {
  return saved + Offset(type, rotation, scale);
}

Vector3 LightSystem::RoomToRecord(std::string_view type, Vector3 place, const Quaternion& rotation, Vector3 scale) {
  return place - Offset(type, rotation, scale);
}

// The name has to match exactly: "SpotLight" gives 1, "spotlight" gives nothing.
std::optional<int32_t> LightSystem::TypeOf(std::string_view name) {
  auto found = std::ranges::find(Types, name, &Type::name);
  return found == std::end(Types) ? std::nullopt : std::optional(static_cast<int32_t>(found - Types));
}

void LightSystem::OnCreate() {
  NetView* view = node().Get<NetView>();
  // The handlers call `element()`, which dereferences without a check, so nothing may be
  // registered unless the element is there.
  if (!view || !node().Get<RuntimeMadeObject>()) return;
  // OnFrame rests while nothing flickers; new properties have to wake it, or flicker switched on
  // later would not start.
  element().PropsChanged.Listen(this, &LightSystem::Wake);
  Calls& calls = view->view().calls;
  calls.Add("ChangeType", this, &LightSystem::ChangeType);
  calls.Add("ChangeIntensity", this, &LightSystem::ChangeIntensity);
  calls.Add("ChangeColor", this, &LightSystem::ChangeColor);
  calls.Add("ChangeRange", this, &LightSystem::ChangeRange);
  calls.Add("ChangeAngle", this, &LightSystem::ChangeAngle);
}

RuntimeMadeObject& LightSystem::element() const { return *node().Get<RuntimeMadeObject>(); }

// Colours that change are the same for everybody at the same time.
void LightSystem::OnFrame() {
  constexpr double Calm = 1.0 / 3;
  constexpr uint32_t Colours[] = {0xFF5A5A, 0xFFB347, 0xFFF06A, 0x6BE58C, 0x5AC8FA, 0x7A7BFF, 0xE07BFF};
  auto* thing = node().Get<RuntimeMadeObject>();
  const bool flickers = thing && thing->Props().lightRandom && light();
  if (flickers) {
    // More than three sudden changes a second can cause seizures: there the colours blend, and no faster than that.
    const double every = thing->Props().lightRandomEvery;
    // Counts turns on the room's clock. With `every` at 1 and the clock at 2500 ms this is 2.5, so
    // turn 2 shows until 3000 ms. With 0.1 the divisor is held at a third of a second: 7.5,
    // halfway from the colour of turn 7 to that of turn 8. The lower limit also keeps a zero from
    // dividing.
    const double at = static_cast<uint32_t>(Multiplayer::Client().Milliseconds()) / 1000.0 / std::max(every, Calm);
    const auto colour = [&](uint64_t turn) {
      // Scatters the turns over the table without a random generator, so equal turns give equal
      // colours everywhere: turns 0, 1, 2 and 3 pick entries 0, 1, 2 and 4.
      return Color::Hex(Colours[turn * 2654435761 / 65536 % std::size(Colours)]);
    };
    const auto turn = static_cast<uint64_t>(at);
    light()->color = Lerp(colour(turn), colour(turn + 1), every < Calm ? static_cast<float>(at - std::floor(at)) : 0);
  } else if (flickers_ && light()) {
    auto* record = dynamic_cast<const Lumiere*>(thing->objectData.get());
    constexpr Color White{1, 1, 1};  // older lamps don't say their colour
    light()->color = Quelt::UI::QueltTheme::TryHex(record ? record->Color.value_or("") : "").value_or(White);
  }
  // Remembered so that the recorded colour is put back once, in the first frame after the flicker
  // ends, before the component rests.
  flickers_ = flickers;
  if (!flickers) Rest();
}

// Call this after `kind` is set, since the pitch depends on it: 55 for a sun, 90 for a spot, 0 for
// a lamp. It replaces the whole local rotation of the light's node.
void LightSystem::Aim(Light& light) {
  constexpr float SunHigh = 55, Down = 90;  // degrees
  const float pitch = light.kind == Light::Kind::Sun ? SunHigh : light.kind == Light::Kind::Spot ? Down : 0;
  light.node().SetLocalRotation(Quaternion::Euler({pitch, 0, 0}));
  if (light.angle < 1) light.angle = UsualAngle;  // nobody would see it
}

void LightSystem::ChangeType(int32_t type, const SentBy& by) {
  // `type` indexes the table below, so a number outside it is dropped before either the light or
  // the record changes.
  if (type < 0 || type >= static_cast<int32_t>(std::size(Types))) return;
  if (light()) {
    light()->kind = Types[type].kind;
    Aim(*light());
  }
  element().Author<Lumiere>(by, [&](Lumiere& record) { record.Type = Types[type].name; });
}

void LightSystem::ChangeIntensity(float intensity, const SentBy& by) {
  if (light()) light()->intensity = intensity;
  element().Author<Lumiere>(by, [&](Lumiere& record) { record.Intensity = Numbers::Format(intensity); });
}

void LightSystem::ChangeColor(const std::string& text, const SentBy& by) {
  const std::optional<Color> color = Quelt::UI::QueltTheme::TryHex(text);
  // A colour that can't be read changes neither light nor record. One that can is recorded in the
  // form that `Written` gives it, not as it was sent.
  if (!color) return;
  if (light()) light()->color = *color;
  element().Author<Lumiere>(by, [&](Lumiere& record) { record.Color = QueltElementProps::Written(*color); });
}

void LightSystem::ChangeRange(float metres, const SentBy& by) {
  if (light()) light()->range = metres;
  element().Author<Lumiere>(by, [&](Lumiere& record) { record.Distance = Numbers::Format(metres); });
}

void LightSystem::ChangeAngle(float degrees, const SentBy& by) {
  if (light()) light()->angle = degrees;
  // The light takes degrees, the record degrees times pi: 60 is stored as about 188.5. ShowLight
  // and ApplyLight divide by it again.
  element().Author<Lumiere>(by, [&](Lumiere& record) { record.Angle = Numbers::Format(degrees * AngleShare); });
}
