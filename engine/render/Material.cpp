/*
 * Keeps what a surface is drawn with in two forms: the values as they were set, and what the
 * device gets, made from them. Numbers go into the device's array at once, while textures,
 * keywords and drawing state mark the look as stale, and Refresh builds it again when it is next
 * asked for. As the given values are kept, SetShader can fill the array anew for another shader.
 * Overrides keep values in the same way, and write them over such an array when applied.
 */
#include "engine/render/Material.h"

#include "base/Log.h"
#include "engine/device/Texture.h"

namespace {

// Writes a value for the device: light is computed in linear values, everything else stays as shown.
void WriteValue(const Shader::Property& property, const Vector4& value, float* values) {
  // For numbers the place counts floats, not vectors; a Float takes one of them and the other
  // kinds four. The fourth value of a light is its alpha, which isn't converted.
  float* to = values + property.place;
  if (property.kind == Shader::Kind::Float) {
    *to = value.x;
  } else if (property.kind == Shader::Kind::Light) {
    to[0] = ToLinear(value.x);
    to[1] = ToLinear(value.y);
    to[2] = ToLinear(value.z);
    to[3] = value.w;
  } else {
    to[0] = value.x;
    to[1] = value.y;
    to[2] = value.z;
    to[3] = value.w;
  }
}

bool HasNumbers(const Shader::Property& property) {
  return property.kind != Shader::Kind::Texture && property.kind != Shader::Kind::State;
}

struct StateIds {
  PropertyId source{"_SrcBlend"}, target{"_DstBlend"}, writeDepth{"_ZWrite"}, depth{"_ZTest"}, cull{"_Cull"},
      colors{"_ColorMask"};
};
// Made at the first call and kept, so Refresh doesn't make these ids from their names each time.
const StateIds& Ids() {
  static const StateIds ids;
  return ids;
}

}  // namespace

Material::Material(const Shader& shader, std::string name) : name(std::move(name)), shader_(&shader) {
  SetShader(shader);
}

Material::~Material() = default;

// The look and the known program aren't copied. The copy starts out stale and makes its own when
// first asked.
Material::Material(const Material& other)
    : Object(other),
      name(other.name),
      tags(other.tags),
      shader_(other.shader_),
      set_(other.set_),
      values_(other.values_),
      textures_(other.textures_),
      keywordsOn_(other.keywordsOn_),
      passesOff_(other.passesOff_),
      queue_(other.queue_) {}

Own<Material> Material::Of(std::string_view shader) {
  const Shader* found = Shader::Find(shader);
  return found ? Make<Material>(*found, std::string(shader)) : nullptr;
}

void Material::SetShader(const Shader& shader) {
  shader_ = &shader;
  values_.assign(static_cast<size_t>(shader.vectors()) * 4, 0);
  for (const Shader::Property& property : shader.properties()) {
    // GetVector prefers what was set and falls back on the new shader's initial value. What this
    // shader doesn't know stays in set_, for one that does.
    if (HasNumbers(property)) WriteValue(property, GetVector(property.id), values_.data());
  }
  stale_ = true;
}

// ---- values

void Material::SetVector(PropertyId id, Vector4 value) {
  const Shader::Property* property = shader_->Get(id);
  if (!property || property->kind == Shader::Kind::Texture) return;
  auto known = std::find_if(set_.begin(), set_.end(), [&](const Value& one) { return one.id == id; });
  if (known == set_.end())
    set_.push_back({id, value});
  else if (known->value == value)
    return;
  else
    known->value = value;
  // A number changes nothing in the look, so materials that differ in numbers still draw together.
  // A state is part of the look and has no place in the array.
  if (HasNumbers(*property))
    WriteValue(*property, value, values_.data());
  else
    stale_ = true;
}

Vector4 Material::GetVector(PropertyId id) const {
  for (const Value& one : set_) {
    if (one.id == id) return one.value;
  }
  const Shader::Property* property = shader_->Get(id);
  return property ? property->initial : Vector4{};
}

Color Material::GetColor(PropertyId id) const {
  Vector4 value = GetVector(id);
  return {value.x, value.y, value.z, value.w};
}

void Material::Set(PropertyId id, const Own<Texture>& texture) {
  const Shader::Property* property = shader_->Get(id);
  if (!property || property->kind != Shader::Kind::Texture) return;
  // Taking the old entry out first leaves at most one for each id, and an empty texture just
  // removes it.
  std::erase_if(textures_, [&](const auto& one) { return one.first == id; });
  if (texture) textures_.emplace_back(id, texture);
  stale_ = true;
}

Texture* Material::GetTexture(PropertyId id) const {
  for (const auto& [known, texture] : textures_) {
    if (known == id) return texture->Ended() ? nullptr : texture.Get();
  }
  return nullptr;
}

void Material::SetTiling(PropertyId texture, Vector2 scale, Vector2 offset) {
  // Scale and offset share one vector, named after the texture: x and y are the scale, z and w the
  // offset. A shader without that property ignores them.
  Set(texture.name() + "_ST", Vector4{scale.x, scale.y, offset.x, offset.y});
}
Vector2 Material::Tiling(PropertyId texture) const {
  PropertyId id = texture.name() + "_ST";
  // Without the property the scale has to be 1, not what GetVector gives for an unknown id.
  if (!Has(id)) return {1, 1};
  Vector4 value = GetVector(id);
  return {value.x, value.y};
}
Vector2 Material::Offset(PropertyId texture) const {
  Vector4 value = GetVector(texture.name() + "_ST");
  return {value.z, value.w};
}

Color Material::color() const {
  const Shader::Property* main = shader_->MainColor();
  return main ? GetColor(main->id) : Color{1, 1, 1, 1};
}
void Material::SetColor(const Color& color) {
  if (const Shader::Property* main = shader_->MainColor()) Set(main->id, color);
}
Texture* Material::picture() const {
  const Shader::Property* main = shader_->MainPicture();
  return main ? GetTexture(main->id) : nullptr;
}
void Material::SetPicture(const Own<Texture>& texture) {
  if (const Shader::Property* main = shader_->MainPicture()) Set(main->id, texture);
}

// ---- words

void Material::SetKeyword(std::string_view keyword, bool on) {
  if (HasKeyword(keyword) == on) return;
  if (on)
    keywordsOn_.emplace_back(keyword);
  else
    std::erase(keywordsOn_, keyword);
  stale_ = true;
}
bool Material::HasKeyword(std::string_view keyword) const {
  return std::find(keywordsOn_.begin(), keywordsOn_.end(), keyword) != keywordsOn_.end();
}

void Material::SetPass(std::string_view pass, bool on) {
  std::span<const Shader::Pass> passes = shader_->passes();
  for (size_t i = 0; i < passes.size(); ++i) {
    // A set bit means off, so a new material has every pass. Turning off pass 2 sets the bit of
    // value 4, which HasPass(2) shifts down and reads. Passes that share the name change together.
    if (passes[i].name == pass) on ? passesOff_ &= ~(1u << i) : passesOff_ |= 1u << i;
  }
}

// ---- drawing

void Material::Refresh() const {
  stale_ = false;
  Look& look = look_;
  look = {};
  std::span<const std::string> keywords = shader_->keywords();
  for (size_t i = 0; i < keywords.size(); ++i) {
    if (!HasKeyword(keywords[i])) continue;
    // The bit is the keyword's place in the shader's own list, so the order in which keywords were
    // set makes no difference. One the shader doesn't list gets no bit.
    look.keywords |= 1u << i;
    if (keywords[i] == "_ALPHATEST_ON") look.holes = true;
  }
  // One slot for each texture of the shader, by its place. Slots without a texture stay empty, and
  // their bits stay 0.
  look.textures.resize(static_cast<size_t>(shader_->textures()));
  for (const auto& [id, texture] : textures_) {
    const Shader::Property* property = shader_->Get(id);
    if (!property || property->kind != Shader::Kind::Texture) continue;
    look.textures[static_cast<size_t>(property->place)] = texture;
    look.textureBits |= 1u << property->place;
  }
  const StateIds& ids = Ids();
  auto number = [&](PropertyId id, auto& value) {
    // Where the shader has no such property, the pass keeps its own state. Otherwise the fraction
    // is cut off and the number held in range: 12.7 becomes 10 for a Factor and 12 for the others.
    if (!shader_->Get(id)) return;
    using Value = std::remove_reference_t<decltype(value)>;
    value = static_cast<Value>(std::clamp(static_cast<int>(GetFloat(id)), 0, std::is_same_v<Value, Factor> ? 10 : 15));
  };
  for (const Shader::Pass& pass : shader_->passes()) {
    DrawState state = pass.state;
    number(ids.source, state.source);
    number(ids.target, state.target);
    number(ids.depth, state.depth);
    if (state.depth > Compare::Always) state.depth = Compare::Always;
    if (shader_->Get(ids.writeDepth)) state.writeDepth = GetFloat(ids.writeDepth) > 0.5f;
    number(ids.colors, state.colors);
    if (shader_->Get(ids.cull)) {  // the side that is left out
      float cull = GetFloat(ids.cull);
      // The property names the side left out, but faces the side that is drawn: 0 draws both, 1
      // the back, 2 the front. The limits lie halfway between, so a value slightly off still
      // counts.
      state.faces = cull < 0.5f ? Faces::Both : cull < 1.5f ? Faces::Back : Faces::Front;
    }
    look.states.push_back(state);
  }
  uint64_t hash = 1469598103934665603u;
  auto add = [&](uint64_t value) {
    hash = (hash ^ value) * 1099511628211u;
    hash ^= hash >> 29;
  };
  // Shader and textures count by address, so a hash holds for this run alone and mustn't be
  // stored. The shader goes in although Look doesn't hold it, as the same bits mean other keywords
  // in another shader.
  add(reinterpret_cast<uintptr_t>(shader_));
  add(look.keywords);
  for (const Own<Texture>& texture : look.textures) add(reinterpret_cast<uintptr_t>(texture.Get()));
  for (const DrawState& state : look.states) {
    // Each field gets bits of its own, so that two different states can't add up to the same
    // number.
    add(static_cast<uint64_t>(state.source) | static_cast<uint64_t>(state.target) << 8 |
        static_cast<uint64_t>(state.depth) << 16 | static_cast<uint64_t>(state.writeDepth) << 24 |
        static_cast<uint64_t>(state.faces) << 32 | static_cast<uint64_t>(state.colors) << 40);
  }
  look.hash = hash;
}

const GpuProgram& Material::Program(int pass, uint32_t textureBits, uint32_t use) const {
  uint32_t keywords = look().keywords;
  // Remembers the last answer alone, so asking for passes in turn goes back to the shader each
  // time. The keywords come through look(), which brings a stale look up to date first.
  if (!known_.program || known_.shader != shader_ || known_.keywords != keywords || known_.textures != textureBits ||
      known_.use != use || known_.pass != pass) {
    known_ = {shader_, keywords, textureBits, use, pass, &shader_->Variant(pass, keywords, textureBits, use)};
  }
  return *known_.program;
}

// ---- overrides

void Overrides::Set(PropertyId id, Vector4 value) {
  for (auto& [known, old] : values_) {
    if (known == id) {
      old = value;
      return;
    }
  }
  values_.emplace_back(id, value);
}

void Overrides::Set(PropertyId id, const Own<Texture>& texture) {
  std::erase_if(textures_, [&](const auto& one) { return one.first == id; });
  if (texture) textures_.emplace_back(id, texture);
}

// The pointer leads into the list itself, so it holds until the next new value or Clear.
const Vector4* Overrides::Get(PropertyId id) const {
  for (const auto& [known, value] : values_) {
    if (known == id) return &value;
  }
  return nullptr;
}

void Overrides::Apply(const Shader& shader, float* values) const {
  for (const auto& [id, value] : values_) {
    const Shader::Property* property = shader.Get(id);
    // The array must be laid out for this same shader. What isn't overridden stays as it was, and
    // states are passed over, so an override can't change blending or depth.
    if (property && HasNumbers(*property)) WriteValue(*property, value, values);
  }
}

Texture* Overrides::TextureOf(PropertyId id) const {
  for (const auto& [known, texture] : textures_) {
    // A texture that has ended counts as none, as in Material::GetTexture.
    if (known == id && !texture->Ended()) return texture.Get();
  }
  return nullptr;
}

Overrides::Overrides() = default;
Overrides::Overrides(const Overrides& other) = default;
Overrides& Overrides::operator=(const Overrides& other) = default;
Overrides::~Overrides() = default;

void Overrides::Clear() {
  values_.clear();
  textures_.clear();
}
