/*
 * Turns an object's state into a JSON document and back. Write starts from the document that was
 * there, sets or erases its own keys and leaves the others alone, so that only what differs from
 * the defaults takes up room. Read starts from a fallback state and replaces what it reads;
 * physics is not read and stays as the fallback has it.
 */
#include "app/making/editing/state/EditStateCodec.h"

#include "app/interface/kit/QueltTheme.h"
#include "app/making/editing/state/EditLog.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "base/data/Json.h"

namespace Quelt::Editing {

namespace {

// Blank text is normal and passes silently, while broken text or something other than an object is
// logged. Both give none: Write then starts an empty document, and Read returns its fallback.
std::optional<Json> Parse(std::string_view json) {
  if (Text::Trim(json).empty()) return {};
  Reading<Json> read = ReadJson(json);
  if (read && read->is_object()) return std::move(*read);
  EditLog::Warn(EditLogChannel::History, "An object's saved state could not be read and was replaced with defaults: " +
                                             (read ? "it is no object" : read.why));
  return {};
}

// A usual value is erased and not just skipped, because the existing document may still hold an
// older one.
template <class T>
void Set(Json& object, const char* key, const T& value, const T& usual) {
  if (value == usual) {
    object.erase(key);
  } else {
    object[key] = value;
  }
}

// A copy of the section with its foreign keys, or an empty object where there is none or it is of
// another kind.
Json Child(const Json& object, const char* key) {
  const Json& child = PartOf(object, key);
  return child.is_object() ? child : Json::object();
}

// Drops a section that has become empty, which would otherwise count as content when Write looks
// at the size at its end.
void Prune(Json& object, const char* key, Json child) {
  if (child.empty()) {
    object.erase(key);
  } else {
    object[key] = std::move(child);
  }
}

// Four decimals are kept: 0.123456 becomes 0.1235.
double Rounded(float value) { return Numbers::RoundAway(double{value} * 10000) / 10000; }

}  // namespace

std::string EditStateCodec::Write(const EditObjectState& state, std::string_view existing) {
  if (state.IsDefault() && Text::Trim(existing).empty()) return "";
  Json document = Parse(existing).value_or(Json::object());
  document["v"] = Version;
  Set(document, "name", state.Identity.Name, std::string());
  Set(document, "locked", state.Identity.IsLocked, false);
  Set(document, "lockedAxes", int(state.Identity.LockedAxes), 0);
  Set(document, "groupId", state.GroupId, std::string());

  Json transform = Child(document, "transform");
  const Vector3 pivot = state.Transform.Pivot;
  // A pivot of zero with HasPivot set is not the default, so it is written and Read can set the
  // flag again.
  if (state.Transform == EditTransformBlock()) {
    transform.erase("pivot");
  } else {
    transform["pivot"] = {Rounded(pivot.x), Rounded(pivot.y), Rounded(pivot.z)};
  }
  Prune(document, "transform", std::move(transform));

  Json interaction = Child(document, "interaction");
  const EditInteractionBlock usual;
  // Both sides go through the same conversion, so that the default distance compares equal and is
  // left out.
  Set(interaction, "distanceMeters", FromFloat(state.Interaction.DistanceMetres), FromFloat(usual.DistanceMetres));
  Set(interaction, "grabbable", state.Interaction.IsGrabbable, true);
  Set(interaction, "distanceGrabbable", state.Interaction.IsDistanceGrabbable, true);
  Prune(document, "interaction", std::move(interaction));

  Json appearance = Child(document, "appearance");
  Set(appearance, "tint", state.Appearance.HasTint ? ToHex(state.Appearance.Tint) : "", std::string());
  Set(appearance, "visible", state.Appearance.IsVisible, true);
  Prune(document, "appearance", std::move(appearance));
  // The version is always in the document, so a size of 1 means that nothing else is left to keep.
  return document.size() > 1 ? WriteJson(document) : "";
}

EditObjectState EditStateCodec::Read(std::string_view json, const EditObjectState& fallback) {
  const std::optional<Json> document = Parse(json);
  if (!document) return fallback;
  EditObjectState state = fallback;
  state.Identity.Name = TextOf(*document, "name", fallback.Identity.Name);
  state.Identity.IsLocked = FlagOf(*document, "locked", fallback.Identity.IsLocked);
  // Only the bits of the three axes are kept: 9 becomes 1, which is X.
  state.Identity.LockedAxes = EditFrozenAxes(IntOf(*document, "lockedAxes", int(fallback.Identity.LockedAxes)) & 7);
  state.GroupId = TextOf(*document, "groupId", fallback.GroupId);

  // Fewer than three entries leave the fallback's pivot as it is. An entry that is no number keeps
  // the fallback's value for that axis, and WithPivot then limits all three and sets HasPivot.
  if (const Json& pivot = PartOf(PartOf(*document, "transform"), "pivot"); pivot.is_array() && pivot.size() >= 3) {
    Vector3 read = fallback.Transform.Pivot;
    for (int axis = 0; axis < 3; ++axis) {
      const auto number = AsNumber(pivot[static_cast<size_t>(axis)]);
      if (number) read[axis] = static_cast<float>(*number);
    }
    state.Transform = state.Transform.WithPivot(read);
  }
  const Json& interaction = PartOf(*document, "interaction");
  state.Interaction.IsGrabbable = FlagOf(interaction, "grabbable", fallback.Interaction.IsGrabbable);
  state.Interaction.IsDistanceGrabbable =
      FlagOf(interaction, "distanceGrabbable", fallback.Interaction.IsDistanceGrabbable);
  // The limits hold for read values too: 250 metres become 100.
  state.Interaction =
      state.Interaction.WithDistance(NumberOf(interaction, "distanceMeters", fallback.Interaction.DistanceMetres));

  // How a thing looks is never taken from elsewhere.
  const Json& appearance = PartOf(*document, "appearance");
  // Where this gives no colour the thing is untinted, even if the fallback has a tint.
  const std::optional<Color> tint = UI::QueltTheme::TryHex(TextOf(appearance, "tint"));
  state.Appearance = {tint.has_value(), tint.value_or(Color{1, 1, 1, 1}), FlagOf(appearance, "visible", true)};
  return state;
}

// Alpha is left out. A channel of 0.25 gives 64, whose upper four bits are 4 and lower four 0, so
// "40"; values beyond 0 to 1 are clamped.
std::string EditStateCodec::ToHex(const Color& colour) {
  std::string hex = "#";
  for (float channel : {colour.r, colour.g, colour.b}) {
    const int value = std::clamp(Numbers::RoundToInt(channel * 255), 0, 255);
    hex += "0123456789abcdef"[value >> 4];
    hex += "0123456789abcdef"[value & 15];
  }
  return hex;
}

}  // namespace Quelt::Editing
