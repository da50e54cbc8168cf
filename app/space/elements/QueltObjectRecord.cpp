#include "app/space/elements/QueltObjectRecord.h"

#include "app/space/elements/ApiObjectGrabbable.h"
#include "app/space/elements/ElementText.h"
#include "app/space/elements/LightSystem.h"
#include "app/space/elements/NetworkGrabbing.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/SavedElements.h"
#include "base/Numbers.h"
#include "engine/physics/Body.h"
#include "engine/render/Light.h"

namespace {

constexpr const char* OncePerScene[] = {"players", "sceneLook"};
constexpr float Pi = 3.1415927f;  // times degrees: that is how angles are kept

void SetPlace(ElementPose& pose, Vector3 place) {
  pose.PositionX = Numbers::Format(place.x);
  pose.PositionY = Numbers::Format(place.y);
  pose.PositionZ = Numbers::Format(place.z);
}

// Once the record says what lamp it is, how it is turned and how large.
void SetRoomPlace(IQueltRecord& record, Vector3 place) {
  if (auto* lamp = dynamic_cast<const Lumiere*>(&record)) {
    place = LightSystem::RoomToRecord(lamp->Type.value_or(""), place, SavedElement::Rotation(record),
                                      SavedElement::Scale(record));
  }
  SetPlace(record, place);
}

void SetSize(ElementPose& pose, Vector3 scale) {
  pose.ScaleX = Numbers::Format(scale.x);
  pose.ScaleY = Numbers::Format(scale.y);
  pose.ScaleZ = Numbers::Format(scale.z);
}

void Fill(TPTexte& record, const ElementText& text) {
  record.Text = text.label->text();
  record.Couleur = QueltElementProps::Written(text.label->color());
  record.Taille = Numbers::Format(text.LetterSize());
}

void Fill(Lumiere& record, const Light& light) {
  constexpr const char* Kinds[] = {"DirectionalLight", "PointLight", "SpotLight"};
  if (record.Type != "RectAreaLight") record.Type = Kinds[static_cast<int>(light.kind)];
  record.Color = QueltElementProps::Written(light.color);
  record.Intensity = Numbers::Format(light.intensity);
  record.Distance = Numbers::Format(light.range);
  record.Angle = Numbers::Format(light.angle * Pi);
}

}  // namespace

void QueltObjectRecord::FillLive(const RuntimeMadeObject& element, IQueltRecord& record) {
  const Node& node = element.node();
  SetSize(record, node.localScale());
  Vector3 turn = node.rotation().ToEuler();
  record.RotationX = Numbers::Format(turn.x);
  record.RotationY = Numbers::Format(turn.y);
  record.RotationZ = Numbers::Format(turn.z);
  record.SetRecordName(node.name);
  record.SetRecordProps(element.CurrentProps());
  if (auto* body = node.Get<Body>()) record.mass = body->mass();
  if (auto* hands = node.Get<NetworkGrabbing>()) record.gravity = hands->gravityStatus;
  if (auto* hold = node.Get<ApiObjectGrabbable>()) {
    record.grabbable = hold->isGrabbable;
    record.distanceGrabbable = hold->isDistanceGrabbable;
  }
  record.kinematic = element.isKinematic;
  record.frozenPosition = element.env || element.isRBPosFrozen;
  record.frozenRotation = element.env || element.isRBRotFrozen;
  record.isTrigger = element.isTrigger;
  record.isMeshCollider = !element.isBoxCollider;
  record.isMeshVisible = element.isMeshVisible;
  record.isActive = node.active();
  record.parent = element.objectApiID;
  if (auto* text = dynamic_cast<TPTexte*>(&record)) {
    if (auto* words = node.Below<ElementText>()) Fill(*text, *words);
  } else if (auto* lamp = dynamic_cast<Lumiere*>(&record)) {
    if (auto* light = node.Below<Light>()) Fill(*lamp, *light);
  }
  SetRoomPlace(record, node.position());
}

std::shared_ptr<IQueltRecord> QueltObjectRecord::Capture(const RuntimeMadeObject& element) {
  if (!element.objectData) return nullptr;
  std::shared_ptr<IQueltRecord> record = element.objectData->Copy();
  FillLive(element, *record);
  return record;
}

std::shared_ptr<IQueltRecord> QueltObjectRecord::ForCopy(const RuntimeMadeObject& element, Vector3 place) {
  std::shared_ptr<IQueltRecord> record = Capture(element);
  if (!record) return nullptr;
  record->Id = "0";
  // Of two with one number only the first would be there when the scene opens again.
  do record->randomNumber = IQueltRecord::NewRandomNumber();
  while (RuntimeMadeObject::WithId(*record->randomNumber) || QueltRemovedObjects::WasRemoved(*record->randomNumber));
  record->haveAnimation = false;
  if (auto* document = dynamic_cast<TPDocument*>(record.get())) document->Added = "1";
  if (element.HangsUnder()) SetSize(*record, element.node().worldScale());  // the copy hangs under nothing
  SetRoomPlace(*record, place);
  Json props = QueltBlob::Parse(record->RecordProps());
  size_t all = props.size();
  for (const char* key : OncePerScene) props.erase(key);
  if (props.size() != all) record->SetRecordProps(QueltBlob::Write(props));
  return record;
}
