#pragma once
#include <map>

#include "engine/render/Shader.h"

class Texture;

// The look of a surface: a shader and the values it is drawn with. All who use it share it; copy it for another look.
// Values the shader doesn't know are ignored.
class Material final : public Object {
 public:
  explicit Material(const Shader& shader, std::string name = "");
  Material(const Material& other);
  ~Material() override;
  static Own<Material> Of(std::string_view shader);  // none where that shader is missing
  Own<Material> Copy() const { return Make<Material>(*this); }

  std::string name;
  const Shader& shader() const { return *shader_; }
  void SetShader(const Shader& shader);  // keeps what the other one knows by the same names

  bool Has(PropertyId id) const { return shader_->Get(id); }
  void Set(PropertyId id, float value) { SetVector(id, {value, 0, 0, 0}); }
  void Set(PropertyId id, const Color& value) { SetVector(id, {value.r, value.g, value.b, value.a}); }
  void Set(PropertyId id, Vector4 value) { SetVector(id, value); }
  void Set(PropertyId id, const Own<Texture>& texture);
  float GetFloat(PropertyId id) const { return GetVector(id).x; }
  Color GetColor(PropertyId id) const;
  Vector4 GetVector(PropertyId id) const;
  Texture* GetTexture(PropertyId id) const;  // none where nothing is set, or what was set has ended
  void SetTiling(PropertyId texture, Vector2 scale, Vector2 offset);
  Vector2 Tiling(PropertyId texture) const;
  Vector2 Offset(PropertyId texture) const;

  // The main colour and the main picture, whatever the shader calls them.
  Color color() const;
  void SetColor(const Color& color);
  Texture* picture() const;
  void SetPicture(const Own<Texture>& texture);

  void SetKeyword(std::string_view keyword, bool on);
  bool HasKeyword(std::string_view keyword) const;
  void SetPass(std::string_view pass, bool on);
  bool HasPass(int pass) const { return !(passesOff_ >> pass & 1); }
  std::map<std::string, std::string> tags;  // "RenderType"

  int queue() const { return queue_ < 0 ? shader_->queue() : queue_; }
  void SetQueue(int queue) { queue_ = queue; }  // below 0: the shader's
  // Opaque up to 2500: drawn from front to back, and seen in depth.
  bool transparent() const { return queue() > 2500; }

  // ---- for drawing
  std::span<const float> values() const { return values_; }  // as the device gets them
  // Two materials with the same look differ in values alone, and are drawn together.
  struct Look {
    uint32_t keywords = 0, textureBits = 0;
    std::vector<Own<Texture>> textures;
    std::vector<DrawState> states;  // by pass
    uint64_t hash = 0;
    bool holes = false;
  };
  const Look& look() const {
    if (stale_) Refresh();
    return look_;
  }
  bool HasHoles() const { return look().holes; }  // where its picture is transparent
  const GpuProgram& Program(int pass, uint32_t textureBits, uint32_t use) const;

 private:
  void SetVector(PropertyId id, Vector4 value);
  void Refresh() const;
  struct Value {
    PropertyId id;
    Vector4 value;
  };
  const Shader* shader_;
  std::vector<Value> set_;  // as given: what was never set is the shader's
  std::vector<float> values_;
  std::vector<std::pair<PropertyId, Own<Texture>>> textures_;
  std::vector<std::string> keywordsOn_;
  mutable Look look_;
  mutable bool stale_ = true;
  struct Known {
    const Shader* shader;
    uint32_t keywords, textures, use;
    int pass;
    const GpuProgram* program;
  };
  mutable Known known_{};
  uint32_t passesOff_ = 0;
  int queue_ = -1;
};

// Values that stand above a material's own, for one renderer or one of its materials. Applying copies them.
class Overrides {
 public:
  Overrides();
  Overrides(const Overrides& other);
  Overrides& operator=(const Overrides& other);
  ~Overrides();

  void Set(PropertyId id, float value) { Set(id, Vector4{value, 0, 0, 0}); }
  void Set(PropertyId id, const Color& value) { Set(id, Vector4{value.r, value.g, value.b, value.a}); }
  void Set(PropertyId id, Vector4 value);
  void Set(PropertyId id, const Own<Texture>& texture);
  const Vector4* Get(PropertyId id) const;
  bool Empty() const { return values_.empty() && textures_.empty(); }
  void Clear();

  void Apply(const Shader& shader, float* values) const;
  Texture* TextureOf(PropertyId id) const;
  bool HasTextures() const { return !textures_.empty(); }

 private:
  std::vector<std::pair<PropertyId, Vector4>> values_;
  std::vector<std::pair<PropertyId, Own<Texture>>> textures_;
};
