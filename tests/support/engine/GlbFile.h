/*
 * Builds a binary glTF file in memory. Values go into one binary block through View, and Add
 * enters what describes them into the lists of the JSON; each step returns an index that the next
 * one refers to. Bytes then joins both parts with Pack, which also takes any other text for a
 * file.
 */
#pragma once
#include <cstring>

#include "base/data/Json.h"
#include "engine/files/Pixels.h"

// Puts a model file together, piece by piece.
struct GlbFile {
  Json json = {{"asset", {{"version", "2.0"}}}};
  std::vector<uint8_t> binary;

  template <class T>
  int View(const std::vector<T>& values) {
    size_t start = binary.size(), size = values.size() * sizeof(T);
    // Fills up to a multiple of 4, so the next view starts aligned: 5 bytes take 8, while
    // byteLength stays 5.
    binary.resize(start + (size + 3) / 4 * 4);
    std::memcpy(binary.data() + start, values.data(), size);
    return Add("bufferViews", {{"buffer", 0}, {"byteOffset", start}, {"byteLength", size}});
  }
  // Numbers of an accessor: floats, or indices.
  int Floats(const std::vector<float>& values, int width) {
    const char* types[] = {"", "SCALAR", "VEC2", "VEC3", "VEC4"};
    // The count is in elements, not floats: 6 values of width 3 make 2. The width has to be from 1
    // to 4.
    return Add("accessors", {{"bufferView", View(values)},
                             {"componentType", 5126},
                             {"count", values.size() / static_cast<size_t>(width)},
                             {"type", types[width]}});
  }
  int Indices(const std::vector<uint32_t>& values) {
    return Add("accessors",
               {{"bufferView", View(values)}, {"componentType", 5125}, {"count", values.size()}, {"type", "SCALAR"}});
  }
  // A texture with a picture of its own.
  int Texture(const std::vector<uint8_t>& picture, const char* type = "image/png") {
    return Add("textures", {{"source", Add("images", {{"bufferView", View(picture)}, {"mimeType", type}})}});
  }
  // The list comes into being with its first entry, which gets index 0.
  int Add(const char* list, Json one) {
    json[list].push_back(std::move(one));
    return static_cast<int>(json[list].size()) - 1;
  }
  std::vector<uint8_t> Bytes() const {
    // The buffer's length goes into a copy, so more can be added after a call.
    Json whole = json;
    whole["buffers"] = Json::array({{{"byteLength", binary.size()}}});
    return Pack(whole.dump(), binary);
  }

  static std::vector<uint8_t> Pack(std::string text, const std::vector<uint8_t>& binary) {
    // Spaces fill up the text because JSON ignores them at its end.
    text.resize((text.size() + 3) / 4 * 4, ' ');
    std::vector<uint8_t> file;
    auto number = [&](size_t value) {
      // Four bytes, the lowest first, whatever the machine's own order.
      for (int shift = 0; shift < 32; shift += 8) file.push_back(static_cast<uint8_t>(value >> shift));
    };
    number(0x46546C67);
    number(2);
    // The whole length: 12 bytes of header and 8 before each of the two chunks make 28.
    number(28 + text.size() + binary.size());
    number(text.size());
    number(0x4E4F534A);
    file.insert(file.end(), text.begin(), text.end());
    number(binary.size());
    number(0x004E4942);
    file.insert(file.end(), binary.begin(), binary.end());
    return file;
  }
};
