/*
 * Turns catalogue records into what a scene works with: a placed element back into a catalogue
 * model, and a place's texts into vectors and a rotation.
 */
#include "app/backend/records/Catalogue.h"

#include "app/interface/kit/QueltNumbers.h"

using Quelt::UI::QueltNumbers;

EnvironementObject& EnvironementObject::CopyFromElementEnv(const ElementsEnvironnement& placed) {
  // Filled by position, so this must follow the order of the members: idCategorie goes to
  // Categorie, Categorie to NomCategorie, and "1" to is3dModel.
  return *this = {placed.idElement,   placed.Nom,       placed.Folder, placed.MTLFile, placed.OBJFile, placed.Type,
                  placed.idCategorie, placed.Categorie, "1",           placed.Image};
}

Vector3 SceneEnvironementResult::Position() const {
  return {QueltNumbers::Parse(positionX), QueltNumbers::Parse(positionY), QueltNumbers::Parse(positionZ)};
}

Quaternion SceneEnvironementResult::Rotation() const {
  return Quaternion::Euler(
      {QueltNumbers::Parse(rotationX), QueltNumbers::Parse(rotationY), QueltNumbers::Parse(rotationZ)});
}

Vector3 SceneEnvironementResult::Scale() const {
  auto scale = [](const std::string& text) {
    float value = QueltNumbers::Parse(text, 1);
    // "0" becomes 1, while "-2" stays -2.
    return std::abs(value) < 1e-6f ? 1 : value;
  };
  return {scale(scaleX), scale(scaleY), scale(scaleZ)};
}
