#pragma once
#include <map>
#include <stdexcept>

#include "base/data/Json.h"
#include "engine/files/ModelData.h"

// Reads a GLB file piece by piece. Every number in it is doubted: what doesn't fit throws a `Broken`, which
// `ModelData::Read` turns into its answer.
class GlbReader {
 public:
  struct Broken : std::runtime_error {
    using std::runtime_error::runtime_error;
  };

  GlbReader(std::span<const uint8_t> file, ModelData& model) : model_(model) { Open(file); }
  void ReadAll();

 private:
  // A list of vectors or numbers, as it lies in the file.
  struct Accessor {
    size_t count = 0;
    int type = 0, width = 1;  // component type by its number in the file; components of an element
    bool normalized = false;
    std::vector<uint8_t> bytes;  // tightly packed
  };

  void Open(std::span<const uint8_t> file);
  void ReadPictures();
  void ReadMaterials();
  void ReadMeshes();
  void ReadPart(const Json& from, ModelData::Mesh& mesh);
  void ReadBones(const std::map<std::string, Accessor, std::less<>>& attributes, ModelData::Part& part) const;
  void ReadDraco(const Json& from, const Json& attributes, std::map<std::string, Accessor, std::less<>>& into,
                 ModelData::Part& part);
  void ReadNodes();
  void ReadSkins();
  void ReadClips();

  std::span<const uint8_t> View(int64_t index) const;
  Accessor Read(int64_t index);
  void ReadSparse(const Json& from, Accessor& into);
  std::vector<float> Floats(const Accessor& accessor, int width) const;
  template <class T>
  std::vector<T> Vectors(const Accessor& accessor, int least, int width) const;
  std::vector<uint32_t> Whole(const Accessor& accessor) const;
  ModelData::TextureUse Use(const Json& from, const char* name) const;
  void Spend(size_t bytes);  // before memory is taken

  static bool IsCount(const Json& value) { return value.is_number_integer() && value.get<int64_t>() >= 0; }
  const Json& List(const char* name) const;
  int Index(const Json& from, const char* name, size_t size) const;  // -1 when absent

  ModelData& model_;
  Json json_;
  std::vector<std::vector<uint8_t>> own_;  // buffers that stand in the text itself
  std::vector<std::span<const uint8_t>> buffers_;
  size_t most_ = 0, spent_ = 0;  // bytes
};
