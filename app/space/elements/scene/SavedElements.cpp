/*
 * Turns the record of an element into what is needed to place it and to tell the room about it. Of
 * picks template, kind, name and link by the record's ElementKind, and Read and Write go through
 * the same table of kinds to move records from and to JSON. ToRoom and FromRoom swap the service's
 * own address for a marker and back. The remaining functions read figures that are kept as
 * optional text into positions, rotations and sizes.
 */
#include "app/space/elements/scene/SavedElements.h"

#include <cstring>

#include "app/backend/client/ApiConnection.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/space/elements/ElementKind.h"
#include "app/space/elements/LightSystem.h"
#include "base/Text.h"
#include "rooms/wire/OwnFiles.h"

SavedElement SavedElement::Of(const IQueltRecord& record) {
  SavedElement saved;
  if (const ElementKind* kind = ElementKind::Of(record)) {
    saved = {std::string(kind->prefab), std::string(kind->name)};
    saved.name = kind->record->name(record);
    saved.link = kind->record->file(record);
  } else if (auto* document = dynamic_cast<const TPDocument*>(&record)) {
    saved.name = document->RecordName();
    saved.link = document->Fichier.value_or("");
    // A document of another type leaves here with an empty prefab, and SpawnSavedElement takes
    // that as nothing to place.
    if (document->Type != "UnityObject") return saved;
    saved.kind = "UnityObject";
    saved.prefab = document->Description.value_or("");
    // "Effects/Fire" has a slash, so extension stays true; a bare key without one makes it false.
    saved.extension = saved.prefab.find('/') != std::string::npos;
    // All that these show is in their templates.
    if (saved.prefab.starts_with("Effects/") || saved.prefab.starts_with("PhysicsLabPrefabs/")) saved.kind = "myeffect";
  }
  return saved;
}

std::shared_ptr<IQueltRecord> SavedElement::Read(std::string_view kind, std::string_view json) {
  // The text "null" counts as no record, just like empty text, and the kind isn't looked up then.
  return json.empty() || json == "null" ? nullptr : ElementKind::Named(kind).record->read(json);
}

std::string SavedElement::Write(const IQueltRecord& record) {
  const ElementKind* kind = ElementKind::Of(record);
  // A record without a kind of its own is written by the entry for the empty name.
  return (kind ? *kind : ElementKind::Named("")).record->write(record);
}

namespace {
// "https://example.org/"; empty where there is no service.
std::string OwnAddress() {
  const ApiConnection* backend = ApiConnection::Instance.Get();
  const std::string address = backend ? backend->Link("/") : "";
  // Callers cut the address at "://", so whatever lacks it has to count as no address.
  return address.find("://") == std::string::npos ? "" : address;
}
}  // namespace

std::string SavedElement::ToRoom(std::string text) {
  const std::string own = OwnAddress();
  if (own.empty()) return text;
  // Behind a proxy the service may take itself for an unencrypted one, and it never names a usual port.
  const std::string host = own.substr(own.find("://"));
  // The empty port always matches and replaces the address as it is. With "://example.org:443/"
  // the second pass cuts the five characters of ":443/" and adds "/", so that "://example.org/" is
  // found too, under both schemes.
  for (const char* port : {"", ":443/", ":80/"}) {
    if (!host.ends_with(port)) continue;
    const std::string named = *port ? host.substr(0, host.size() - std::strlen(port)) + "/" : host;
    for (const char* scheme : {"https", "http"}) text = Text::Replace(text, scheme + named, OwnFiles);
  }
  return text;
}

std::string SavedElement::FromRoom(const std::string& text) {
  const std::string own = OwnAddress();
  return own.empty() ? text : Text::Replace(text, OwnFiles, own);
}

bool SavedElement::IsQueued() const {
  const ElementKind& made = ElementKind::Named(kind);
  // A model counts only if it has a link; other queued kinds count without one.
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
  // Only lamps are converted, and that takes their type, rotation and size as well as the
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
  // With nothing but ScaleX "2", a text becomes (2, 1, 1) and a document (2, 0, 0).
  const float otherwise = plain ? 1 : 0;
  return {toFloat(record.ScaleX, otherwise), toFloat(record.ScaleY, otherwise), toFloat(record.ScaleZ, otherwise)};
}
