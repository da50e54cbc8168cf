/*
 * Turns the text of catalogue records into usable values: absent fields become empty text, and
 * coordinates are parsed into vectors and rotations.
 */
#include "app/entry/backend/records/Catalogue.h"

#include "app/interface/kit/QueltNumbers.h"

using Quelt::UI::QueltNumbers;

EnvironementObject& EnvironementObject::CopyFromElementEnv(const ElementsEnvironnement& placed) {
  // The list below is filled by position, so its order must follow the fields of
  // EnvironementObject.
  auto text = [](const std::optional<std::string>& value) { return value.value_or(""); };
  return *this = {text(placed.idElement), text(placed.Nom), text(placed.Folder), text(placed.MTLFile), text(placed.OBJFile),
                  text(placed.Type), text(placed.idCategorie), text(placed.Categorie), "1", text(placed.Image)};
}

Vector3 SceneEnvironementResult::Position() const {
  return {QueltNumbers::Parse(positionX), QueltNumbers::Parse(positionY), QueltNumbers::Parse(positionZ)};
}

Quaternion SceneEnvironementResult::Rotation() const {
  return Quaternion::Euler({QueltNumbers::Parse(rotationX), QueltNumbers::Parse(rotationY), QueltNumbers::Parse(rotationZ)});
}

Vector3 SceneEnvironementResult::Scale() const {
  auto scale = [](const std::string& text) {
    // A scale of "0" would flatten the object to nothing, so values within a millionth of zero
    // become 1; "-2" stays -2.
    float value = QueltNumbers::Parse(text, 1);
    return std::abs(value) < 1e-6f ? 1 : value;
  };
  return {scale(scaleX), scale(scaleY), scale(scaleZ)};
}
