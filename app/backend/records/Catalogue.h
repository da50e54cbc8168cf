#pragma once
#include "app/backend/records/SceneDocument.h"
#include "base/Math.h"

// Records of the catalogue: models, places to play in, and values from outside.

// Also names, by its Id alone, the space or scene that is to go.
struct ModelsCategory {
  std::optional<std::string> Id, Nom, Image;
  FIELDS(Id, Nom, Image)
};
using ModelsCategoryTemplate = Reply<std::vector<ModelsCategory>>;

// A model of the catalogue. With an Id alone it asks for the models of that category.
struct EnvironementObject {
  std::optional<std::string> Id, nom, Folder, MTLFile, OBJFile, Type, Categorie, NomCategorie, is3dModel, Image;
  FIELDS(Id, nom, Folder, MTLFile, OBJFile, Type, Categorie, NomCategorie, is3dModel, Image)
  EnvironementObject& CopyFromElementEnv(const ElementsEnvironnement& placed);
};
using EnvironementObjectTemplate = Reply<std::vector<EnvironementObject>>;

// A place in which a scene can play.
struct SceneEnvironementResult {
  std::string id, identifier;  // the identifier is the key of its content
  std::string name, image, positionX, positionY, positionZ, rotationX, rotationY, rotationZ, scaleX, scaleY, scaleZ;
  FIELDS(id, identifier, name, image, positionX, positionY, positionZ, rotationX, rotationY, rotationZ, scaleX, scaleY,
         scaleZ)
  Vector3 Position() const;
  Quaternion Rotation() const;
  Vector3 Scale() const;  // never flat
};

// Where something outside puts an element; 0 leaves a value as it is.
struct SynchroIo {
  float PositionX = 0, PositionY = 0, PositionZ = 0, ScaleX = 0, ScaleY = 0, ScaleZ = 0, RotationX = 0, RotationY = 0,
        RotationZ = 0;
  FIELDS(PositionX, PositionY, PositionZ, ScaleX, ScaleY, ScaleZ, RotationX, RotationY, RotationZ)
};
struct SynchroiotPost {
  std::string idTp, idScene, id, type;
  FIELDS(idTp, idScene, id, type)
};
