#pragma once
#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/device/Device.h"
#include "engine/device/GpuProgram.h"

// The name of a material's property as a number: quick to compare, the same all through the run.
class PropertyId {
 public:
  PropertyId(std::string_view name);
  PropertyId(const char* name) : PropertyId(std::string_view(name)) {}
  PropertyId(const std::string& name) : PropertyId(std::string_view(name)) {}
  bool operator==(const PropertyId&) const = default;
  const std::string& name() const;
  int value;
};

// How surfaces are drawn: found by name, which is its file below assets/shaders. The lines at the top of the
// file say what a material can set:
//   #property color _BaseColor 1 1 1 1 main      also light (a colour, computed with as linear light), float,
//   #property texture _BaseMap white             vector, and state: read by the draw, not by the code
//   #keywords _EMISSION                          words that materials switch on, defined in the code
//   #pass Body blend alpha write off             one or several, drawn in turn; the code sees PASS_Body
//   #queue 3000
// The code has void Vertex() and vec4 Fragment(), and reads properties by their names. A texture that is set
// defines HAS_BaseMap.
class Shader {
 public:
  enum class Kind : uint8_t { Float, Color, Light, Vector, Texture, State };
  struct Property {
    PropertyId id;
    Kind kind;
    bool main = false;  // the main colour, or the main picture
    bool cube = false;  // a texture that is found by a direction
    int place = 0;      // among the floats that the device gets, or among the textures
    Vector4 initial;
    const Texture* picture = nullptr;
  };
  struct Pass {
    std::string name;
    DrawState state;
  };
  // The purposes for which a variant is made, beside a material's keywords and textures: only what is needed is
  // computed.
  enum Use : uint16_t {
    Skinned = 1,
    Shadow = 2,      // its depth alone, for the sun's map
    Stretched = 4,   // differently along its axes
    Reflecting = 8,  // a probe sees what is around it
    Shaded = 16,     // the sun's map falls on it
    Lamps = 32,
    Foggy = 64,
    Linear = 128,  // light as it is, for those who compute with it
    Quick = 256    // without what is dear and hardly seen
  };
  static constexpr int SunDepthUnit = 14, ReflectionUnit = 13;  // of the sun's shadow map, of what stands around
  static constexpr int WorldVectors = 3;  // the rows of the world matrix come before a material's own values

  static const Shader* Find(std::string_view name);  // none if it is missing
  // Shaders that the engine itself relies on.
  static const Shader& Lit();
  static const Shader& Unlit();

  const std::string& name() const { return name_; }
  std::span<const Property> properties() const { return properties_; }
  const Property* Get(PropertyId id) const;
  const Property* MainColor() const { return Main(false); }  // none where it has none
  const Property* MainPicture() const { return Main(true); }
  std::span<const Pass> passes() const { return passes_; }
  std::span<const std::string> keywords() const { return keywords_; }
  int queue() const { return queue_; }
  bool usesTime() const { return usesTime_; }  // its pictures change by themselves
  int vectors() const { return vectors_; }     // of four floats, that one material needs
  int textures() const { return textures_; }

  // Compiled when first needed. Keywords and textures are bits in the order of their lists.
  const GpuProgram& Variant(int pass, uint32_t keywords, uint32_t textures, uint32_t use) const;

 private:
  Shader(std::string name, const std::string& source);
  void ReadLine(const std::string& line);
  const Property* Main(bool picture) const;
  std::string name_, code_;
  std::vector<Property> properties_;
  std::vector<Pass> passes_;
  std::vector<std::string> keywords_;
  int queue_ = 2000, vectors_ = 0, textures_ = 0;
  bool usesTime_ = false;
  mutable std::vector<std::pair<uint64_t, std::unique_ptr<GpuProgram>>> variants_;
};
