/*
 * Turns a saved record into what is needed to make its element, and records into JSON and back. Of
 * takes name and link through the ElementKind if there is one, or else from the fields of a
 * TPDocument. Poses are saved as optional text, which the functions at the end turn into numbers,
 * each with a fallback for a missing figure.
 */
#include "app/space/elements/SavedElements.h"

#include "app/interface/kit/QueltNumbers.h"
#include "app/space/elements/ElementKind.h"
#include "app/space/elements/LightSystem.h"

SavedElement SavedElement::Of(const IQueltRecord& record) {
  SavedElement saved;
  if (const ElementKind* kind = ElementKind::Of(record)) {
    saved = {std::string(kind->prefab), std::string(kind->name)};
    saved.name = kind->record->name(record);
    saved.link = kind->record->file(record);
  } else if (auto* document = dynamic_cast<const TPDocument*>(&record)) {
    saved.name = document->RecordName();
    saved.link = document->Fichier.value_or("");
    // Other documents get just a name and a link here.
    if (document->Type != "UnityObject") return saved;
    saved.kind = "UnityObject";
    saved.prefab = document->Description.value_or("");
    // A description with a slash is taken as a path: "Effects/Rain" sets extension and gets the
    // kind "myeffect", while "Chair" stays a "UnityObject".
    saved.extension = saved.prefab.find('/') != std::string::npos;
    // All that these show is in their templates.
    if (saved.prefab.starts_with("Effects/") || saved.prefab.starts_with("PhysicsLabPrefabs/")) saved.kind = "myeffect";
  }
  return saved;
}

std::shared_ptr<IQueltRecord> SavedElement::Read(std::string_view kind, std::string_view json) {
  // Callers have to expect null, which stands for a call that brought no record.
  return json.empty() || json == "null" ? nullptr : ElementKind::Named(kind).record->read(json);
}

std::string SavedElement::Write(const IQueltRecord& record) {
  const ElementKind* kind = ElementKind::Of(record);
  return (kind ? *kind : ElementKind::Named("")).record->write(record);
}

bool SavedElement::IsQueued() const {
  const ElementKind& made = ElementKind::Named(kind);
  // A model without a link has no file to build from, so it isn't queued and UseDetails doesn't
  // count it.
  return made.isQueued && (!made.isModel || !link.empty());
}

float SavedElement::toFloat(const std::optional<std::string>& figure, float otherwise) {
  return figure ? Quelt::UI::QueltNumbers::Parse(*figure, otherwise) : otherwise;
}

Vector3 SavedElement::Position(const ElementPose& pose) {
  return {toFloat(pose.PositionX), toFloat(pose.PositionY), toFloat(pose.PositionZ)};
}

Vector3 SavedElement::RoomPosition(const IQueltRecord& record) {
  const Vector3 saved = Position(record);
  auto* lamp = dynamic_cast<const Lumiere*>(&record);
  // A lamp's place in the room depends on its type, turn and size as well as on the saved
  // position.
  return lamp ? LightSystem::RecordToRoom(lamp->Type.value_or(""), saved, Rotation(record), Scale(record)) : saved;
}

Quaternion SavedElement::Rotation(const ElementPose& pose) {
  return Quaternion::Euler({toFloat(pose.RotationX), toFloat(pose.RotationY), toFloat(pose.RotationZ)});
}

// Words, lamps and cameras may come without a size.
Vector3 SavedElement::Scale(const IQueltRecord& record) {
  const bool plain = dynamic_cast<const TPTexte*>(&record) || dynamic_cast<const Lumiere*>(&record) ||
                     dynamic_cast<const TPCamera*>(&record);
  // For the other records a missing figure gives a size of 0 along that axis.
  const float otherwise = plain ? 1 : 0;
  return {toFloat(record.ScaleX, otherwise), toFloat(record.ScaleY, otherwise), toFloat(record.ScaleZ, otherwise)};
}
