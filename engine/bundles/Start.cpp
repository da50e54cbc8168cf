/*
 * Registers how picture and sound files become textures and clips, and has unused resources
 * dropped when memory is low. A reader does its part on the calling thread and returns a function
 * that finishes the object later.
 */
#include "engine/bundles/Resources.h"
#include "engine/device/TextureUpload.h"
#include "engine/scene/Application.h"
#include "engine/scene/Program.h"
#include "engine/sound/SoundClip.h"

namespace {

Resources::Finish ReadPicture(std::string name, std::string bytes) {
  Pixels pixels;
  std::span<const uint8_t> file(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
  if (std::string problem = Pixels::Decode(file, pixels); !problem.empty()) throw std::runtime_error(problem);
  // Shared because std::function needs a copyable lambda; copies then finish the same upload.
  auto upload = std::make_shared<TextureUpload>(Pixels::Halvings(std::move(pixels)), TextureOptions());
  return [name, upload]() -> Own<Object> {
    Own<Texture> texture = upload->Finish();
    texture->name = name;
    return texture;
  };
}

Resources::Finish ReadSound(std::string name, std::string bytes) {
  return [name, file = std::vector<uint8_t>(bytes.begin(), bytes.end())]() -> Own<Object> {
    return SoundClip::Load(name, file);
  };
}

void AddKinds() {
  // The order counts: the first ending for which a file exists is read.
  for (const char* ending : {".png", ".jpg", ".webp"}) Resources::AddKind<Texture>(ending, ReadPicture);
  for (const char* ending : {".ogg", ".mp3", ".wav"}) Resources::AddKind<SoundClip>(ending, ReadSound);
}

void SweepWhenMemoryIsLow() { Application::Now().lowMemory.Listen(Action<>(&Resources::Sweep)); }

}  // namespace

void StartEngineBundles(Start& start) {
  // Until the kinds are added, no picture or sound file is found.
  start.Loaded(AddKinds);
  start.BeforeFirstScene(SweepWhenMemoryIsLow);
}
