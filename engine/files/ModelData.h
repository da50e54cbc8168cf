#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/Math.h"

// A model file as plain arrays, already in our left-handed world with the texture origin bottom left.
// Reading works on any thread; what is made of it belongs to the main thread.
struct ModelData {
  struct Picture {
    std::string name, type;  // "image/png"; a link instead of bytes where the file has none
    std::string link;
    std::vector<uint8_t> bytes;
  };
  struct Texture {
    int picture = -1;
    bool smooth = true;
    enum Wrap : uint8_t { Repeat, Mirror, Clamp } wrapX = Repeat, wrapY = Repeat;
  };
  // The places at which a picture is read: the mesh's own, scaled, turned and moved.
  struct TexturePlaces {
    int uvSet = 0;
    Vector2 offset, scale{1, 1};
    float rotation = 0;  // radians, the places against the clock
    bool operator==(const TexturePlaces&) const = default;
    Vector2 At(Vector2 uv) const;
  };
  struct TextureUse : TexturePlaces {
    int texture = -1;
  };
  struct Material {
    std::string name;
    Color baseColor{1, 1, 1, 1};  // linear
    Vector3 emission;             // linear
    float metallic = 1, roughness = 1, bump = 1, occlusion = 1, cutoff = 0.5f;
    TextureUse baseMap, surfaceMap, normalMap, occlusionMap, emissionMap;
    enum Alpha : uint8_t { Opaque, Mask, Blend } alpha = Opaque;
    bool bothSides = false, unlit = false;
    bool cornerColors = false;  // some mesh that wears it has colours of its own
    // A mesh carries two sets of places: those of the first picture, and those of the first that is read elsewhere.
    TexturePlaces firstPlaces() const;
    std::optional<TexturePlaces> secondPlaces() const;
  };
  struct Shape {  // what a blend shape adds
    std::vector<Vector3> positions, normals;
  };
  struct Part {
    int material = -1;
    std::vector<Vector3> positions, normals;
    std::vector<Vector4> tangents, colors, weights;
    std::vector<Vector2> uv[2];
    std::vector<std::array<uint16_t, 4>> joints;
    std::vector<uint32_t> indices;  // triangles
    std::vector<Shape> shapes;
  };
  struct Mesh {
    std::string name;
    std::vector<Part> parts;
    std::vector<std::string> shapeNames;
    std::vector<float> shapeWeights;  // 0 to 1
  };
  struct Skin {
    std::vector<int> joints;  // nodes
    std::vector<Matrix4> inverseBind;
    int root = -1;
  };
  struct Node {
    std::string name;
    int parent = -1, mesh = -1, skin = -1;
    std::vector<int> children;
    Vector3 position, scale = One;
    Quaternion rotation;
  };
  struct Scene {
    std::string name;
    std::vector<int> roots;
  };
  struct Track {
    enum Path : uint8_t { Position, Rotation, Scale, Weights } path;
    enum Curve : uint8_t { Linear, Step, Cubic } curve = Linear;
    int node = -1;
    std::vector<float> times, values;  // cubic: tangent in, value, tangent out
  };
  struct Clip {
    std::string name;
    std::vector<Track> tracks;
    float length = 0;
  };

  std::vector<Picture> pictures;
  std::vector<Texture> textures;
  std::vector<Material> materials;
  std::vector<Mesh> meshes;
  std::vector<Skin> skins;
  std::vector<Node> nodes;
  std::vector<Scene> scenes;
  std::vector<Clip> clips;
  int defaultScene = -1;
  std::vector<std::string> notes;  // what was passed over

  size_t Triangles() const;

  // Reads a binary glTF 2.0 file, Draco meshes included. Answers what is wrong with it, or nothing.
  static std::string Read(std::span<const uint8_t> file, ModelData& into);
};
