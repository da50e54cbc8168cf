/*
 * Builds tiny valid pictures, a model and a sound in memory and feeds changed forms of them to the
 * decoders. A decoder gives back the reason for a refusal, so an empty text means success, and
 * just then are the results checked against each other.
 */
#include <webp/encode.h>

#include "engine/files/ModelData.h"
#include "engine/files/Pixels.h"
#include "engine/sound/SoundData.h"
#include "tests/fuzz/Fuzz.h"

namespace {

Pixels Picture() {
  Pixels picture(5, 3);
  for (size_t i = 0; i < picture.rgba.size(); ++i) picture.rgba[i] = static_cast<uint8_t>(i * 37);
  return picture;
}

std::string WebP() {
  uint8_t* bytes = nullptr;
  // The row is 5 * 4 = 20 bytes. The temporary picture lives until the call is over; the encoder's
  // own memory is copied and then given back with WebPFree.
  size_t size = WebPEncodeLosslessRGBA(Picture().rgba.data(), 5, 3, 20, &bytes);
  std::string file(reinterpret_cast<char*>(bytes), size);
  WebPFree(bytes);
  return file;
}

// Writes values as they lie in memory. Callers name T, since plain numbers would otherwise go out
// as four-byte ints.
template <class T>
void Append(std::string& to, std::initializer_list<T> values) {
  for (T value : values) to.append(reinterpret_cast<const char*>(&value), sizeof value);
}

std::string Glb() {
  std::string binary;
  Append<float>(binary, {0, 0, 0, 1, 0, 0, 0, 1, 0});
  // Three indices take 6 bytes; the fourth value pads them to 8, so the floats start at 36 + 8 =
  // 44, as the third buffer view says, and the total is 76.
  Append<uint16_t>(binary, {0, 1, 2, 0});
  Append<float>(binary, {0, 2, 1, 0, 0, 3, 0, 0});
  std::string json = R"({"scene":0,"scenes":[{"nodes":[0]}],"nodes":[{"children":[1]},{"mesh":0,"skin":0}],
"skins":[{"joints":[0,1]}],"images":[{"uri":"data:image/png;base64,AAAA"}],"textures":[{"source":0}],
"meshes":[{"primitives":[{"attributes":{"POSITION":0},"indices":1,"material":0,"targets":[{"POSITION":0}]}]}],
"materials":[{"pbrMetallicRoughness":{"baseColorFactor":[1,0,0,1],"baseColorTexture":{"index":0}}}],
"animations":[{"channels":[{"sampler":0,"target":{"node":1,"path":"translation"}}],"samplers":[{"input":2,"output":3}]}],
"accessors":[{"bufferView":0,"componentType":5126,"count":3,"type":"VEC3"},{"bufferView":1,"componentType":5123,"count":3,
"type":"SCALAR"},{"bufferView":2,"componentType":5126,"count":2,"type":"SCALAR"},{"bufferView":2,"byteOffset":8,
"componentType":5126,"count":2,"type":"VEC3"}],"bufferViews":[{"buffer":0,"byteLength":36},{"buffer":0,"byteOffset":36,
"byteLength":6},{"buffer":0,"byteOffset":44,"byteLength":32}],"buffers":[{"byteLength":76}]})";
  // Chunks of a GLB file must end on a multiple of four, and the sizes below have to count the
  // spaces.
  json.resize((json.size() + 3) / 4 * 4, ' ');
  auto size = [](const std::string& part) { return static_cast<uint32_t>(part.size()); };
  std::string file;
  // 28 is the 12 bytes of the file's head and 8 for the head of either chunk.
  Append<uint32_t>(file, {0x46546C67, 2, 28 + size(json) + size(binary), size(json), 0x4E4F534A});
  file += json;
  Append<uint32_t>(file, {size(binary), 0x004E4942});
  return file + binary;
}

std::string Wav() {
  std::string file = "RIFF";
  // 44 counts what follows: 4 for WAVE, 8 + 16 for the format, 8 + 8 for the data.
  Append<uint32_t>(file, {44});
  file += "WAVEfmt ";
  Append<uint32_t>(file, {16});
  Append<uint16_t>(file, {1, 1});
  Append<uint32_t>(file, {8000, 16000});
  Append<uint16_t>(file, {2, 16});
  file += "data";
  Append<uint32_t>(file, {8});
  // As a signed sample, 64000 is -1536.
  Append<uint16_t>(file, {0, 1000, 0, 64000});
  return file;
}

}  // namespace

READER(Picture, Plain(Picture().EncodePng()), Plain(Picture().EncodeJpeg(80)), WebP()) {
  Pixels pixels;
  if (Pixels::Decode(AsBytes(input), pixels).empty()) {
    Check(pixels.width > 0 && pixels.height > 0);
    // Widened before multiplying, so big sides can't overflow an int.
    Check(pixels.rgba.size() == static_cast<size_t>(pixels.width) * static_cast<size_t>(pixels.height) * 4);
  }
}

READER(Model, Glb()) {
  ModelData model;
  if (!ModelData::Read(AsBytes(input), model).empty()) return;
  for (const auto& mesh : model.meshes) {
    for (const auto& part : mesh.parts) {
      // With three positions, 2 is the highest index that may pass.
      for (uint32_t index : part.indices) Check(index < part.positions.size());
    }
  }
}

READER(Sound, Wav()) {
  SoundData sound;
  if (SoundData::Decode(AsBytes(input), sound).empty()) Check(sound.channels > 0 && sound.rate > 0);
}
