/*
 * Makes records of elements as they stand, compares such records and brings an element back to
 * one. Capture copies the element's record and FillLive refreshes the copy; ForCopy turns that
 * into the record of a new element. Diff names what differs between two records, while Apply
 * captures the present state and sends calls only for what differs from the wanted one. Properties
 * are compared as parsed trees, which Blob keeps by their text for the whole document's
 * comparisons.
 */
#include "app/space/elements/QueltObjectRecord.h"

#include <unordered_map>

#include "app/interface/kit/QueltNumbers.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/LightSystem.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/scene/SavedElements.h"
#include "app/space/nodes/PlacesInSettings.h"
#include "base/Text.h"
#include "engine/physics/Body.h"

using Quelt::UI::QueltNumbers;

namespace {

// ForCopy takes these blocks out, so that a copy doesn't bring a second one into the scene.
constexpr const char* OncePerScene[] = {"players", "sceneLook"};
constexpr const char* OfThisPlace = "keyframes";  // animations lead where the first one stood
constexpr size_t MostParsed = 4 << 20;            // bytes of their texts

PerRun<std::unordered_map<std::string, std::shared_ptr<const Json>>> parsed;

// What is another in these properties. What the inspector sets is often left out where it is as usual.
template <class F>
void EachOther(const Json& was, const Json& is, F f) {
  // A key that one side lacks is compared with its default: {} and {"volume":1} are equal, {} and
  // {"volume":0.5} differ in `volume`. A key without a default, such as a feature's block, differs
  // as soon as one side lacks it.
  static const Json usual = Record::ToTree(QueltElementProps());
  const auto differs = [](const Json& there, const std::string& key, const Json& value) {
    auto other = there.find(key);
    if (other == there.end() && (other = usual.find(key)) == usual.end()) return true;
    // `nlohmann::json` sorts its members, so their order inside nested objects doesn't count
    // either.
    return nlohmann::json(*other) != nlohmann::json(value);
  };
  for (const auto& [key, value] : is.items()) {
    if (differs(was, key, value)) f(key);
  }
  for (const auto& [key, value] : was.items()) {
    // Keys that both sides have were handled in the first loop; skipping them here reports each
    // key at most once.
    if (!is.contains(key) && differs(is, key, value)) f(key);
  }
}

// Once the record says what lamp it is, how it is turned and how large.
void SetPlace(IQueltRecord& record, Vector3 place) {
  if (auto* lamp = dynamic_cast<const Lumiere*>(&record)) {
    // An element in the room stands where its light is, the record says where the foot is. An
    // unturned PointLight of scale 1 at height 3.572 is thus saved at height 0.
    place = LightSystem::RoomToRecord(lamp->Type.value_or(""), place, SavedElement::Rotation(record),
                                      SavedElement::Scale(record));
  }
  record.PositionX = Numbers::Format(place.x);
  record.PositionY = Numbers::Format(place.y);
  record.PositionZ = Numbers::Format(place.z);
}

void SetTurn(ElementPose& pose, Quaternion rotation) {
  const Vector3 turn = rotation.ToEuler();
  pose.RotationX = Numbers::Format(turn.x);
  pose.RotationY = Numbers::Format(turn.y);
  pose.RotationZ = Numbers::Format(turn.z);
}

void SetSize(ElementPose& pose, Vector3 scale) {
  pose.ScaleX = Numbers::Format(scale.x);
  pose.ScaleY = Numbers::Format(scale.y);
  pose.ScaleZ = Numbers::Format(scale.z);
}

using Figure = std::optional<std::string>;

// Nothing comes back both for a missing figure and for text that isn't a number.
std::optional<float> Number(const Figure& text) {
  float value = 0;
  return text && QueltNumbers::TryParse(*text, value) ? std::optional(value) : std::nullopt;
}

bool SameNumber(const Figure& a, const Figure& b) {
  // Equal texts come first, so two missing figures, or two identical ones that aren't numbers, are
  // the same. "1" and "1.0" agree by value; a missing one and "0" do not.
  if (a == b) return true;
  const std::optional<float> one = Number(a), other = Number(b);
  return one && other && std::abs(*one - *other) < 0.001f;
}

// A missing word equals an empty one, and case doesn't matter.
bool SameWord(const Figure& a, const Figure& b) { return Text::EqualIgnoringCase(a.value_or(""), b.value_or("")); }

bool IsAmong(std::string_view name, std::initializer_list<std::string_view> names) {
  return std::ranges::find(names, name) != names.end();
}

}  // namespace

// ---- as it is now

QueltObjectRecord::EditPose QueltObjectRecord::AuthoredPose(const RuntimeMadeObject& element) {
  // The network transform's authored pose goes before the node's own, which is used only where
  // there is no such transform.
  auto* pose = element.node().Get<QueltNetworkTransform>();
  return pose ? pose->AuthoredPose() : EditPose::Of(element.node());
}

QueltObjectRecord::EditPose QueltObjectRecord::PoseOf(const IQueltRecord& record) {
  return {SavedElement::RoomPosition(record), SavedElement::Rotation(record), SavedElement::Scale(record)};
}

// The place has to come last: for a lamp SetPlace reads rotation and scale back from the record to
// find the foot.
void QueltObjectRecord::SetPose(IQueltRecord& record, const EditPose& pose) {
  SetTurn(record, pose.Rotation);
  SetSize(record, pose.Scale);
  SetPlace(record, pose.Position);
}

void QueltObjectRecord::Remeasure(IQueltRecord& record, const NewMeasure& measure) {
  SetPose(record, measure.Pose(PoseOf(record)));
  record.SetRecordProps(Remeasured(record.RecordProps(), measure));
}

std::string QueltObjectRecord::Remeasured(const std::string& properties, const NewMeasure& measure) {
  // Without movement or growth the text needn't be parsed at all.
  if (measure.moves == Vector3() && measure.grows == 1) return properties;
  const Json before = QueltBlob::Parse(properties);
  Json now = before;
  (*PlacesInSettings::Remeasuring)(now, measure);
  // If no setting was affected, the old text is returned as it was, so a mere difference in
  // formatting doesn't look like an edit.
  return now == before ? properties : QueltBlob::Write(now);
}

std::string QueltObjectRecord::FileOf(const IQueltRecord& record) { return SavedElement::Of(record).link; }

// Pictures of the file go with it.
void QueltObjectRecord::SetFile(IQueltRecord& record, const std::string& link) {
  // What was derived from the old file must not outlive it: a document's pages are cleared and a
  // model's material file is emptied. `Image` follows only for documents of type "IMG". Records of
  // other types stay unchanged.
  if (auto* document = dynamic_cast<TPDocument*>(&record)) {
    document->Fichier = link;
    if (document->Type == "IMG") document->Image = link;
    document->pages.clear();
  } else if (auto* model = dynamic_cast<ElementsEnvironnement*>(&record)) {
    model->OBJFile = link;
    model->MTLFile = "";
  }
}

// Brings `record` up to date with the element; its own `haveAnimation` is kept. An element without
// a record of its own supplies nothing but the pose.
void QueltObjectRecord::FillLive(const RuntimeMadeObject& element, IQueltRecord& record, const EditPose& pose) {
  const IQueltRecord* authored = element.objectData.get();
  if (!authored) return SetPose(record, pose);
  record.SetRecordProps(element.CurrentProps());
  // The assignment below overwrites the whole body part, this flag included, so it is put aside
  // and restored.
  const bool animated = record.haveAnimation;
  static_cast<ElementBody&>(record) = *authored;
  record.haveAnimation = animated;
  record.parent = element.objectApiID;
  // Elements with `env` set are recorded as frozen, whatever their own record says.
  record.frozenPosition |= element.env;
  record.frozenRotation |= element.env;
  // A mass of 0 or less means none was recorded; the physical body's mass takes its place.
  if (auto* body = element.node().Get<Body>(); body && record.mass <= 0) record.mass = body->mass();
  if (auto *text = dynamic_cast<TPTexte*>(&record), *words = dynamic_cast<TPTexte*>(element.objectData.get());
      text && words) {
    text->Text = words->Text;
    text->Couleur = words->Couleur;
    text->Taille = words->Taille;
    // A text keeps even an empty name, because Diff and ApplyText treat the change between a named
    // and an unnamed text as a renaming. The branch for other elements falls back to `myName`.
    text->Nom = words->Nom;
  } else {
    record.SetRecordName(authored->RecordName().empty() ? element.myName : authored->RecordName());
  }
  if (auto *lamp = dynamic_cast<Lumiere*>(&record), *light = dynamic_cast<Lumiere*>(element.objectData.get());
      lamp && light) {
    lamp->Type = light->Type;
    lamp->Intensity = light->Intensity;
    lamp->Color = light->Color;
    lamp->Distance = light->Distance;
    lamp->Angle = light->Angle;
  }
  // Comes after the lamp's type was copied, since the place of its foot depends on it.
  SetPose(record, pose);
}

// Works on a copy, so the element's own record isn't touched. Null if the element has no record.
std::shared_ptr<IQueltRecord> QueltObjectRecord::Capture(const RuntimeMadeObject& element) {
  if (!element.objectData) return nullptr;
  std::shared_ptr<IQueltRecord> record = element.objectData->Copy();
  FillLive(element, *record, AuthoredPose(element));
  return record;
}

// If two elements had one number, only the first would be there when the scene opens again.
std::string QueltObjectRecord::FreshNumber() {
  std::string number;
  do number = IQueltRecord::NewRandomNumber();
  while (RuntimeMadeObject::WithId(number) || QueltRemovedObjects::WasRemoved(number));
  return number;
}

// `place` is where the copy stands in the room; for a lamp that is the place of its light. Null if
// the element can't be captured.
std::shared_ptr<IQueltRecord> QueltObjectRecord::ForCopy(const RuntimeMadeObject& element, Vector3 place) {
  std::shared_ptr<IQueltRecord> record = Capture(element);
  if (!record) return nullptr;
  record->Id = "0";
  record->randomNumber = FreshNumber();
  record->haveAnimation = false;
  if (auto* document = dynamic_cast<TPDocument*>(record.get())) document->Added = "1";
  // Has to precede SetPlace, which for a lamp multiplies its offset by the recorded scale.
  if (element.HangsUnder()) SetSize(*record, element.node().worldScale());  // the copy hangs under nothing
  SetPlace(*record, place);
  const Json before = QueltBlob::Parse(record->RecordProps());
  Json props = before;
  for (const char* key : OncePerScene) props.erase(key);
  props.erase(OfThisPlace);
  // Places inside the settings move along with the copy: from (1, 0, 0) to (3, 0, 0) they shift by
  // (2, 0, 0).
  const Vector3 by = place - AuthoredPose(element).Position;
  if (by != Vector3()) (*PlacesInSettings::Shifting)(props, by);
  // Properties that come out equal keep their text instead of being written anew.
  if (props != before) record->SetRecordProps(QueltBlob::Write(props));
  return record;
}

// ---- what was changed

// One edit reads the texts before and after it several times, and lists of changes compare the same ones again and
// again.
std::shared_ptr<const Json> QueltObjectRecord::Blob(const std::string& properties) {
  // The key is the whole text, so an entry can't go stale. Callers share the tree and must not
  // change it; their pointer keeps it alive even when the store is cleared.
  if (auto known = parsed->find(properties); known != parsed->end()) return known->second;
  static PerRun<size_t> length;
  // Counts the bytes of texts parsed since the last clearing. With 3 MiB counted, a new text of 2
  // MiB makes 5, over the limit of 4: everything is dropped and the count starts again at 2. A
  // single text above the limit is still stored.
  if ((*length += properties.size()) > MostParsed) {
    parsed->clear();
    length = properties.size();
  }
  return parsed.Get()[properties] = std::make_shared<const Json>(QueltBlob::Parse(properties));
}

// Members may stand in any order.
bool QueltObjectRecord::SameProps(const std::string& a, const std::string& b) {
  bool same = true;
  // Equal texts are settled without parsing. Otherwise one differing key is enough.
  if (a != b) EachOther(*Blob(a), *Blob(b), [&](const std::string&) { same = false; });
  return same;
}

std::string QueltObjectRecord::GroupOf(std::string_view key) {
  // Sorts a key into the group under which Diff reports it: `hullCx` is "collider", `volume` is
  // "media", `plate` is "settings". A key that the inspector doesn't know, such as `door`, becomes
  // "block.door". A new inspector field lands in "settings" unless it is listed here or has one of
  // the prefixes.
  if (key.starts_with("hull")) return "collider";
  if (key.starts_with("pivot") || key == "hasPivot") return "pivot";
  if (key.starts_with("light")) return "light";
  if (key.starts_with("surface") ||
      IsAmong(key, {"mode", "tint", "exposure", "turn", "blur", "size", "colour", "frame", "fit", "grow", "drawOrder",
                    "fullDetail", "painted", "paint", "surfaced", "gloss", "metal", "reflect"}))
    return "look";
  if (IsAmong(key, {"reach", "buttons", "clickPlay", "volume", "spatial", "range", "audience", "doc", "page",
                    "pagesFor", "turners"}))
    return "media";
  if (IsAmong(key, {"locked", "lockedAxes"})) return "lock";
  if (IsAmong(key, {"holdFrom", "grabRadius", "returnAfter", "drops"})) return "grab";
  return QueltBlob::IsInspectorKey(key) ? "settings" : "block." + std::string(key);
}

int32_t QueltObjectRecord::Diff(const IQueltRecord& saved, const IQueltRecord& live, std::vector<std::string>* groups) {
  // Compared with squared lengths, so the limit is 0.02 metres: a shift of 1 cm gives 0.0001 and
  // is ignored, one of 3 cm gives 0.0009 and counts. The same limit serves for scales.
  constexpr float Near = 0.0004f, Degrees = 0.2f;  // square metres
  int32_t changes = None;
  auto note = [&](Changes change, bool differs) { changes |= differs ? change : None; };
  const EditPose before = PoseOf(saved), now = PoseOf(live);
  note(Moved, (before.Position - now.Position).LengthSquared() > Near);
  note(Turned, Angle(before.Rotation, now.Rotation) > Degrees);
  note(Resized, (before.Scale - now.Scale).LengthSquared() > Near);
  // An empty name on either side says nothing about a renaming here. Texts are compared again
  // below, where a name that appears or disappears does count.
  note(Renamed, saved.RecordName() != live.RecordName() && !saved.RecordName().empty() && !live.RecordName().empty());
  // A thing that lets people through never falls, whatever its record says.
  const bool falls = !saved.isTrigger || !live.isTrigger;
  note(Physics, (falls && saved.gravity != live.gravity) || saved.kinematic != live.kinematic ||
                    saved.frozenPosition != live.frozenPosition || saved.frozenRotation != live.frozenRotation ||
                    std::abs(saved.mass - live.mass) > 0.001f);
  note(Solid, saved.isTrigger != live.isTrigger || saved.isMeshCollider != live.isMeshCollider);
  note(Visible, saved.isMeshVisible != live.isMeshVisible || saved.isActive != live.isActive);
  note(Grab, saved.grabbable != live.grabbable || saved.distanceGrabbable != live.distanceGrabbable);
  if (auto *was = dynamic_cast<const TPTexte*>(&saved), *is = dynamic_cast<const TPTexte*>(&live); was && is) {
    note(Renamed, was->RecordName() != is->RecordName());
    // Colour and size are compared by meaning, so another spelling of the same number or another
    // case is no change. The words themselves must match exactly.
    note(Text, was->Text != is->Text || !SameWord(was->Couleur, is->Couleur) || !SameNumber(was->Taille, is->Taille));
  }
  if (auto *was = dynamic_cast<const Lumiere*>(&saved), *is = dynamic_cast<const Lumiere*>(&live); was && is) {
    note(Light, !SameWord(was->Type, is->Type) || !SameNumber(was->Intensity, is->Intensity) ||
                    !SameWord(was->Color, is->Color) || !SameNumber(was->Distance, is->Distance) ||
                    !SameNumber(was->Angle, is->Angle));
  }
  note(File, FileOf(saved) != FileOf(live));
  const std::string old = saved.RecordProps(), props = live.RecordProps();
  if (SameProps(old, props)) return changes;
  std::vector<std::string> unused;
  std::vector<std::string>& names = groups ? *groups : unused;
  // The caller's list is added to, not cleared, and Settings is noted only if this call adds a
  // name. Hand in an empty list to get a full answer.
  const size_t known = names.size();
  auto add = [&](const std::string& key) {
    // Several keys of one group give one entry: `volume` and `range` together add "media" once.
    if (std::string group = GroupOf(key); std::ranges::find(names, group) == names.end()) names.push_back(group);
  };
  EachOther(*Blob(old), *Blob(props), add);
  note(Settings, names.size() > known);
  return changes;
}

// ---- as it was

void QueltObjectRecord::Apply(RuntimeMadeObject& element, const IQueltRecord& record, bool withPose) {
  constexpr Quelt::Editing::TransformSyncPolicy Exact{0.001f, 0.1f, 0.001f};
  const std::shared_ptr<IQueltRecord> now = Capture(element);
  if (!now) return;
  if (const EditPose pose = PoseOf(record); withPose && Exact.HasMoved(AuthoredPose(element), pose)) {
    // An element with a network transform is moved through it; only without one is the pose put on
    // the node directly.
    if (auto* net = element.node().Get<QueltNetworkTransform>())
      net->MoveTo(pose);
    else
      pose.PutOn(element.node());
  }
  auto tell = [&element](const char* call, const auto& was, const auto& wanted) {
    // Values that already agree send nothing.
    if (was != wanted) element.Tell(call, wanted);
  };
  // An empty name in the record leaves the present one, apart from what ApplyText does for texts.
  if (!record.RecordName().empty()) tell("RPC_SetName", now->RecordName(), record.RecordName());
  tell("RPC_Set_Object_Gravity", now->gravity, record.gravity);
  // Keeps `now` in step with the call just sent. Say a kinematic thing without gravity is to have
  // both: without this line `kinematic` would look unchanged and not be sent again. So gravity has
  // to come before the kinematic and trigger calls.
  if (record.gravity && !now->gravity) now->kinematic = now->isTrigger = false;  // that comes with it
  tell("RPC_Set_Object_Kinematic", now->kinematic, record.kinematic);
  tell("RPC_Set_Object_Position_Frozen", now->frozenPosition, record.frozenPosition);
  tell("RPC_Set_Object_Rotation_Frozen", now->frozenRotation, record.frozenRotation);
  if (now->grabbable != record.grabbable || now->distanceGrabbable != record.distanceGrabbable)
    element.Tell("RPC_Set_Object_Grabbable", record.grabbable);
  tell("RPC_Set_Object_Trigger", now->isTrigger, record.isTrigger);
  // The call takes the opposite of the record's flag, so both sides are negated.
  tell("RPC_Set_Object_Colliders", !now->isMeshCollider, !record.isMeshCollider);
  tell("RPC_SetMeshRenderer", now->isMeshVisible, record.isMeshVisible);
  tell("RPC_SetActive", now->isActive, record.isActive);
  // The tolerance grows with the mass: 1 and 1.0000001 count as equal. A wanted mass of 0 or less
  // means none was recorded and sends nothing.
  if (record.mass > 0 && std::abs(now->mass - record.mass) > 1e-6f * std::max(now->mass, record.mass))
    element.Tell("RPC_Set_Object_Mass", record.mass);
  if (!SameProps(now->RecordProps(), record.RecordProps())) element.SetElementBlob(record.RecordProps());
  // The room keeps this call in place of the one that made it: who comes later fetches only the file that it has now.
  if (const SavedElement saved = SavedElement::Of(record); FileOf(*now) != saved.link)
    element.Tell("RPC_Photon_Props_and_spawn", saved.name.empty() ? element.myName : saved.name, saved.link,
                 element.mytype, SavedElement::Write(record));
  // Runs only if the element and the record are both texts; the lamp branch below works alike.
  if (auto* was = dynamic_cast<TPTexte*>(now.get()); auto* wanted = dynamic_cast<const TPTexte*>(&record))
    if (was) ApplyText(element, *was, *wanted);
  if (auto* was = dynamic_cast<Lumiere*>(now.get()); auto* wanted = dynamic_cast<const Lumiere*>(&record))
    if (was) ApplyLight(element, *was, *wanted);
}

void QueltObjectRecord::ApplyText(RuntimeMadeObject& element, const TPTexte& now, const TPTexte& wanted) {
  if (now.Text != wanted.Text) element.Tell("UpdateTextMessage", wanted.Text.value_or(""));
  // An empty colour isn't sent, so the text keeps the one it has.
  if (now.Couleur != wanted.Couleur && !wanted.Couleur.value_or("").empty())
    element.Tell("UpdateTextColor", *wanted.Couleur);
  // A size that isn't a number is skipped. The comparison is by text, so "1" against "1.0" does
  // send a call, unlike in Diff.
  if (auto size = Number(wanted.Taille); size && now.Taille != wanted.Taille) element.Tell("UpdateTextSize", *size);
  // The wanted text has no name of its own, so its words are sent as the name.
  if (!now.RecordName().empty() && wanted.RecordName().empty()) element.Tell("RPC_SetName", wanted.Text.value_or(""));
}

void QueltObjectRecord::ApplyLight(RuntimeMadeObject& element, const Lumiere& now, const Lumiere& wanted) {
  // A type that LightSystem has no number for can't be sent and is skipped.
  if (auto kind = LightSystem::TypeOf(wanted.Type.value_or("")); kind && now.Type != wanted.Type)
    element.Tell("ChangeType", *kind);
  auto tell = [&](const char* call, const Figure& was, const Figure& is, float share = 1) {
    // Figures that are missing or not numbers are skipped. `share` turns the recorded unit into
    // that of the call: an angle of about 188.5 is sent as 60 degrees, and ChangeAngle multiplies
    // it again for the record.
    if (auto number = Number(is); number && was != is) element.Tell(call, *number / share);
  };
  tell("ChangeIntensity", now.Intensity, wanted.Intensity);
  if (now.Color != wanted.Color && !wanted.Color.value_or("").empty()) element.Tell("ChangeColor", *wanted.Color);
  tell("ChangeRange", now.Distance, wanted.Distance);
  tell("ChangeAngle", now.Angle, wanted.Angle, LightSystem::AngleShare);
}
