/*
 * Turns the text of a shader file into GPU programs. Reading splices in the parts, takes the lines
 * that declare properties, keywords, passes and queue, and gives each property its place in the
 * data of an instance or among the textures. Variant() then writes defines for those places in
 * front of the code and compiles one program for each combination that is asked for. Shaders and
 * programs stay cached once made, and property names are shared by all shaders as numbers.
 */
#include "engine/render/Shader.h"

#include <sstream>

#include "base/Log.h"
#include "base/data/Assets.h"
#include "engine/device/Texture.h"

namespace {

// The keys of the map are views of the strings in the list. Each string has its own allocation, so
// the views hold when the list grows.
struct Names {
  std::unordered_map<std::string_view, int> values;
  std::vector<std::unique_ptr<std::string>> names;
};
Names& AllNames() {
  // Made at first use and not destroyed, so that ids made before main or used during exit still
  // find it.
  static Names& names = *new Names;
  return names;
}

// Replaces `#include name` by the files of assets/shaders/parts.
std::string WithParts(const std::string& source) {
  std::string text;
  std::istringstream lines(source);
  for (std::string line; std::getline(lines, line);) {
    if (line.starts_with("#include ")) {
      std::string part = line.substr(9);
      std::optional<std::string> found = Assets::Read("shaders/parts/" + part + ".glsl");
      if (!found) Log::Error("[Shader] Part " + part + " is missing");
      // Parts can include further parts, but not in a circle, as nothing here ends that. A missing
      // one adds no text and reading goes on.
      text += found ? WithParts(*found) : "";
    } else {
      text += line + "\n";
    }
  }
  return text;
}

// Takes pairs until one is incomplete. Unknown words are skipped with their value, and an unknown
// value gets the last choice of its line.
DrawState ReadState(std::istringstream& words) {
  DrawState state;
  for (std::string word, value; words >> word >> value;) {
    if (word == "blend") {
      // Alpha gives SourceAlpha and OneMinusSourceAlpha, add gives One and One, multiply gives
      // TargetColor and Zero. Another word gives One and OneMinusSourceAlpha, for colours already
      // multiplied by their alpha.
      state.source = value == "alpha" ? Factor::SourceAlpha : value == "multiply" ? Factor::TargetColor : Factor::One;
      state.target = value == "add" ? Factor::One : value == "multiply" ? Factor::Zero : Factor::OneMinusSourceAlpha;
    } else if (word == "depth") {
      state.depth = value == "off" ? Compare::Off : value == "equal" ? Compare::Equal : Compare::LessOrEqual;
    } else if (word == "write") {
      state.writeDepth = value == "on";
    } else if (word == "faces") {
      state.faces = value == "both" ? Faces::Both : value == "back" ? Faces::Back : Faces::Front;
    } else if (word == "stencil") {
      state.stencil = value == "mark" ? DrawState::Mark : DrawState::OutsideMarks;
    } else if (word == "colors") {
      state.colors = static_cast<uint8_t>(std::atoi(value.c_str()));
    }
  }
  return state;
}

}  // namespace

PropertyId::PropertyId(std::string_view name) {
  Names& all = AllNames();
  auto found = all.values.find(name);
  if (found != all.values.end()) {
    value = found->second;
    return;
  }
  value = static_cast<int>(all.names.size());
  all.names.push_back(std::make_unique<std::string>(name));
  // The key has to view the stored string, as the caller's may be gone after this call.
  all.values.emplace(*all.names.back(), value);
}
const std::string& PropertyId::name() const { return *AllNames().names[static_cast<size_t>(value)]; }

const Shader* Shader::Find(std::string_view name) {
  static auto& known = *new std::map<std::string, std::unique_ptr<Shader>, std::less<>>;
  auto found = known.find(name);
  if (found == known.end()) {
    std::string key(name);
    // A name that leads upwards counts as missing, so it isn't read from outside the shaders
    // folder.
    bool outside = key.find("..") != std::string::npos;
    std::optional<std::string> source = outside ? std::nullopt : Assets::Read("shaders/" + key + ".glsl");
    // A miss is kept as null too: the file isn't tried again in this run. Nothing is taken out of
    // the map, so callers can keep the pointer.
    found = known.emplace(key, source ? std::unique_ptr<Shader>(new Shader(key, *source)) : nullptr).first;
  }
  return found->second.get();
}

const Shader& Shader::Lit() {
  static const Shader* shader = Find("Standard/Lit");
  Expect(shader, "assets/shaders/Standard/Lit.glsl is missing: " + Assets::Folder());
  return *shader;
}
const Shader& Shader::Unlit() {
  static const Shader* shader = Find("Standard/Unlit");
  Expect(shader, "assets/shaders/Standard/Unlit.glsl is missing: " + Assets::Folder());
  return *shader;
}

Shader::Shader(std::string name, const std::string& source) : name_(std::move(name)) {
  std::istringstream lines(WithParts(source));
  for (std::string line; std::getline(lines, line);) {
    bool ours = line.starts_with("#property ") || line.starts_with("#keywords ") || line.starts_with("#pass ") ||
                line.starts_with("#queue ");
    if (ours) ReadLine(line);
    // A line that was read here leaves an empty one behind, so the lines after it keep their
    // numbers in the compiler's messages.
    code_ += (ours ? "" : line) + "\n";
  }
  usesTime_ = code_.find("clock.") != std::string::npos;
  // Without a #pass line there is one pass with the default state, so the code sees PASS_Main.
  if (passes_.empty()) passes_.push_back({"Main", {}});
  // Whole vectors first, then the single floats behind them.
  int place = 0;
  for (Property& property : properties_) {
    if (property.kind == Kind::Texture || property.kind == Kind::State || property.kind == Kind::Float) continue;
    property.place = place;
    place += 4;
  }
  // Color A, float B, float C, vector D: A gets 0 and D 4 in the first loop, B 8 and C 9 here.
  // That makes 10 floats, rounded up to 3 vectors. Textures are counted on their own.
  for (Property& property : properties_) {
    if (property.kind == Kind::Float) property.place = place++;
    if (property.kind == Kind::Texture) property.place = textures_++;
  }
  vectors_ = (place + 3) / 4;
}

void Shader::ReadLine(const std::string& line) {
  std::istringstream words(line);
  std::string what, kind, name;
  words >> what;
  if (what == "#queue") {
    words >> queue_;
  } else if (what == "#keywords") {
    while (words >> name) keywords_.push_back(name);
  } else if (what == "#pass") {
    words >> name;
    passes_.push_back({name, ReadState(words)});
  } else {
    words >> kind >> name;
    // A kind that isn't known here becomes State, which gets no place and no define.
    Property property{name, kind == "float"                       ? Kind::Float
                            : kind == "color"                     ? Kind::Color
                            : kind == "light"                     ? Kind::Light
                            : kind == "vector"                    ? Kind::Vector
                            : kind == "texture" || kind == "cube" ? Kind::Texture
                                                                  : Kind::State};
    property.cube = kind == "cube";
    if (property.cube) property.picture = &Texture::GreyCube();
    std::vector<float> values;
    // Flags and numbers may come in any order. What is no flag is read as a number, 0 if it isn't
    // one.
    for (std::string word; words >> word;) {
      if (word == "main")
        property.main = true;
      else if (word == "white")
        property.picture = &Texture::White();
      else if (word == "black")
        property.picture = &Texture::Black();
      else if (word == "flat")
        property.picture = &Texture::Flat();
      else
        values.push_back(std::strtof(word.c_str(), nullptr));
    }
    // Missing numbers become 0 and surplus ones are cut, so the four reads below are in range.
    values.resize(4);
    property.initial = {values[0], values[1], values[2], values[3]};
    // Asked after all words are read, since main may be the last. The added vector starts at 1 1 0
    // 0 and is laid out like a declared one.
    bool tiled = property.kind == Kind::Texture && property.main && !property.cube;
    properties_.push_back(property);
    if (tiled) properties_.push_back({name + "_ST", Kind::Vector, false, false, 0, {1, 1, 0, 0}});
  }
}

const Shader::Property* Shader::Get(PropertyId id) const {
  for (const Property& property : properties_) {
    if (property.id == id) return &property;
  }
  return nullptr;
}

// The first property marked main that is a texture, or that is none, as asked.
const Shader::Property* Shader::Main(bool picture) const {
  auto found = std::ranges::find_if(
      properties_, [&](const Property& one) { return one.main && (one.kind == Kind::Texture) == picture; });
  return found == properties_.end() ? nullptr : &*found;
}

const GpuProgram& Shader::Variant(int pass, uint32_t keywords, uint32_t textures, uint32_t use) const {
  // Keywords have bits 0 to 31, textures 32 to 47, uses 48 to 57, the pass those from 58. First
  // keyword, first texture, Shadow and pass 1 set bits 0, 32, 49 and 58. A 17th texture would run
  // into the uses.
  uint64_t key = static_cast<uint64_t>(keywords) | static_cast<uint64_t>(textures) << 32 |
                 static_cast<uint64_t>(use) << 48 | static_cast<uint64_t>(pass) << 58;
  for (const auto& [known, program] : variants_) {
    if (known == key) return *program;
  }
  std::vector<std::string> words{"PASS_" + passes_[static_cast<size_t>(pass)].name};
  for (size_t i = 0; i < keywords_.size(); ++i) {
    if (keywords >> i & 1) words.push_back(keywords_[i]);
  }
  // In the order of the bits of Use: 20 is Stretched and Shaded, so the third and the fifth word.
  // A new use needs its word at the same position.
  const char* uses[] = {"SKINNED", "SHADOW", "STRETCHED", "REFLECTING", "SHADED", "LAMPS", "FOGGY", "LINEAR", "QUICK"};
  for (size_t i = 0; i < std::size(uses); ++i) {
    if (use >> i & 1) words.push_back(uses[i]);
  }

  static const std::string scene = Assets::Read("shaders/parts/scene.glsl").value_or("");
  static const std::string ends = Assets::Read("shaders/parts/main.glsl").value_or("");
  std::ostringstream text;
  // A vector has 16 bytes, so this is 4096 at most, also on devices that allow larger blocks.
  text << "#define MOST_VECTORS " << std::min(Device::Capabilities().uniformBytes, 65536) / 16 << "\n"
       << "#define INSTANCE_VECTORS " << WorldVectors + vectors_ << "\n"
       << scene;
  for (const Property& property : properties_) {
    const std::string& name = property.id.name();
    if (property.kind == Kind::State) continue;
    if (property.kind == Kind::Texture) {
      if (textures >> property.place & 1) words.push_back("HAS" + name);
      text << (property.cube ? "uniform samplerCube " : "uniform sampler2D ") << name << ";\n";
      continue;
    }
    // Place 9 of a float becomes instanceData[instance + 5].y: three rows of the world matrix, two
    // whole vectors, second component. Other kinds begin at a multiple of 4 and take the whole
    // vector.
    text << "#define " << name << " (instanceData[instance + " << WorldVectors + property.place / 4 << "]";
    if (property.kind == Kind::Float) text << "." << "xyzw"[property.place % 4];
    text << ")\n";
  }
  // Counting starts again here, so messages don't include the lines written above.
  text << "#line 1\n" << code_ << ends;
  auto program = std::make_unique<GpuProgram>(GpuProgram::FromSource(name_, text.str(), words));
  for (const Property& property : properties_) {
    // The place doubles as the texture unit, so a shader's own textures have to stay below
    // ReflectionUnit.
    if (property.kind == Kind::Texture) program->Set(program->Find(property.id.name().c_str()), property.place);
  }
  program->Set(program->Find("sunDepth"), SunDepthUnit);
  program->Set(program->Find("reflection"), ReflectionUnit);
  const char* blocks[] = {"Camera", "Lights", "Ambient", "Instances", "Bones"};
  // The position in the list is the binding point. Buffers have to be bound by the same numbers.
  for (int i = 0; i < 5; ++i) program->SetBlock(blocks[i], i);
  variants_.emplace_back(key, std::move(program));
  // The list owns programs by pointer, so this reference holds when more are added.
  return *variants_.back().second;
}
