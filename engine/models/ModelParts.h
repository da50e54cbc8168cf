#pragma once
#include <memory>

#include "engine/device/TextureUpload.h"
#include "engine/files/Pixels.h"
#include "engine/models/Model.h"
#include "engine/render/Mesh.h"

// The parts of a model that are made ready beside the main thread.

// A picture as a material needs it.
struct ModelPicture {
  // Surface: metal in red, openness in green, smoothness in alpha. Normals are kept as they are, the others packed.
  enum Kind : uint8_t { Shown, Surface, Normals };
  int picture = -1;
  Kind kind = Shown;
  float roughness = 1;  // that a surface's picture is multiplied with
  bool smooth = true;
  Wraps wrap = Wrap::Repeat;
  bool operator==(const ModelPicture&) const = default;

  static ModelPicture Of(const ModelData& model, int texture, Kind kind = Shown, float roughness = 1);
  static std::vector<ModelPicture> All(const ModelData& model);  // each once
  // On a worker: as the device takes it.
  std::shared_ptr<TextureUpload> Send(Pixels pixels, ModelOptions::Pictures how) const;
};

// A mesh as the nodes of one skin use it.
struct ModelMesh {
  int mesh = -1, skin = -1;
  Own<Mesh> made;
  std::vector<int> materials;                           // by part
  std::vector<float> weights;                           // 0 to 1
  static std::vector<ModelMesh> All(ModelData& model);  // takes the arrays out of it
};

// Names that paths can be made of: none is empty or holds a slash.
void NameNodes(ModelData& model, bool unique);
