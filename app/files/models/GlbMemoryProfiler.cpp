/*
 * Adds up the memory of the meshes, textures, materials and sounds below a node. Analyze goes
 * through the components kind by kind and hands what they use to Count, which books each object
 * once into the total, the sum of its kind and the list. The same texture can be reached through
 * materials, sprites, images and films, so the set of counted objects is what keeps the sums
 * right. At the end the list is sorted by size.
 */
#include "app/files/models/GlbMemoryProfiler.h"

#include "base/Numbers.h"
#include "engine/device/RenderTarget.h"
#include "engine/film/FilmPlayer.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/render/Renderer.h"
#include "engine/sound/SoundSource.h"

namespace {

using Profiler = GlbMemoryProfiler;
using Kind = Profiler::AssetKind;

struct Count {
  Profiler::Report& report;
  Profiler::Counted& counted;

  void Add(const Object* object, const std::string& name, Kind kind, size_t size, const std::string& detail) {
    // Looks up and marks in one step: `second` is false if the object was in the set before.
    if (!object || !counted.insert(object).second) return;
    auto bytes = static_cast<int64_t>(size);
    report.totalBytes += bytes;
    // In the order of AssetKind, whose number is the index. A new kind needs its sum here too, or
    // the write goes past the end.
    int64_t* sums[] = {&report.meshBytes, &report.textureBytes, &report.materialBytes, &report.audioBytes};
    *sums[static_cast<int>(kind)] += bytes;
    report.assets.push_back({Ref<Object>(const_cast<Object*>(object)), name, kind, bytes, detail});
  }
  void Add(const Texture* texture) {
    if (!texture) return;
    // The format's number is the index, so the order has to follow that enum.
    static constexpr const char* Formats[] = {"RGBA8", "R8", "RGBA16F", "Depth", "Packed"};
    std::string detail = std::to_string(texture->width()) + "x" + std::to_string(texture->height());
    detail += dynamic_cast<const RenderTarget*>(texture) ? " RT " : " ";
    detail += Formats[static_cast<int>(texture->format())];
    if (texture->MipCount() > 1) detail += " +mips";
    Add(texture, texture->name, Kind::Texture, texture->Bytes(), detail);
  }
  void Add(const Sprite* sprite) {
    if (sprite) Add(sprite->texture());
  }
  void Add(const Material& material) {
    const Shader& shader = material.shader();
    // Only the material and its values; its textures are booked under their own kind below.
    Add(&material, material.name, Kind::Material, sizeof(Material) + material.values().size_bytes(), shader.name());
    for (const Shader::Property& property : shader.properties()) {
      if (property.kind == Shader::Kind::Texture) Add(material.GetTexture(property.id));
    }
  }
};

}  // namespace

Profiler::Report GlbMemoryProfiler::Analyze(const Node* root, Counted* counted) {
  Report report;
  if (!root) return report;
  Counted own;
  // Count keeps a reference, so without a set from the caller `own` has to live as long as it
  // does.
  Count count{report, counted ? *counted : own};
  auto renderers = root->AllBelow<Renderer>();
  for (Renderer* renderer : renderers) {
    const Mesh* mesh = renderer->mesh().Get();
    if (!mesh) continue;
    count.Add(mesh, mesh->name, Kind::Mesh, mesh->Bytes(),
              Numbers::Format(static_cast<double>(mesh->positions.size()), "#,##0") + " verts, " +
                  std::to_string(mesh->PartCount()) + " submesh");
  }
  for (Renderer* renderer : renderers) {
    for (const auto& material : renderer->materials) {
      if (material) count.Add(*material);
    }
  }
  for (SpriteRenderer* picture : root->AllBelow<SpriteRenderer>()) count.Add(picture->sprite().Get());
  for (TextureImage* picture : root->AllBelow<TextureImage>()) count.Add(picture->texture().Get());
  for (Image* picture : root->AllBelow<Image>()) count.Add(picture->sprite().Get());
  for (FilmPlayer* film : root->AllBelow<FilmPlayer>()) count.Add(film->target.Get());
  for (SoundSource* source : root->AllBelow<SoundSource>()) {
    const SoundClip* clip = source->clip.Get();
    // A clip without data isn't marked as counted, so a later call with the same set can still
    // count it.
    if (!clip || !clip->data()) continue;
    const SoundData& data = *clip->data();
    count.Add(clip, clip->name, Kind::Audio, data.samples.size() * sizeof(data.samples[0]),
              Numbers::Format(clip->Seconds(), "0.0") + "s, " + std::to_string(data.channels) + "ch " +
                  std::to_string(data.rate) + "Hz");
  }
  // Stable, so that things of equal size stay in the order in which they were found.
  std::stable_sort(report.assets.begin(), report.assets.end(),
                   [](const auto& a, const auto& b) { return a.bytes > b.bytes; });
  return report;
}

std::string GlbMemoryProfiler::FormatBytes(int64_t bytes) {
  auto size = static_cast<double>(bytes);
  // Units go in steps of 1024: 1023 stays "1023 B" and 1536 becomes "1.5 KB".
  if (bytes >= 1 << 30) return Numbers::Format(size / (1 << 30), "0.00") + " GB";
  if (bytes >= 1 << 20) return Numbers::Format(size / (1 << 20), "0.00") + " MB";
  if (bytes < 1 << 10) return std::to_string(bytes) + " B";
  return Numbers::Format(size / (1 << 10), "0.0") + " KB";
}
