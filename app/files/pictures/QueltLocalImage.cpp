/*
 * Reads and decodes a file on a worker, then makes a sprite of it and puts it into an Image,
 * unless something newer has happened to that node. Tables by node id hold the sprite to free
 * later and the number of the last change, and one counter numbers the requests of all nodes.
 * Showing and forgetting both release the node from Davinci, so that a picture from a link doesn't
 * land on top.
 */
#include "app/files/pictures/QueltLocalImage.h"

#include <filesystem>

#include "app/files/downloads/Link.h"
#include "app/files/pictures/Davinci.h"
#include "base/PerRun.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "engine/device/Device.h"
#include "engine/device/TextureUpload.h"
#include "engine/files/Photo.h"

namespace {
PerRun<std::map<uint32_t, Own<Sprite>>> made;  // by node
PerRun<std::map<uint32_t, int>> settled;       // by node: who asked before that comes too late
PerRun<int> turns;

struct FileRead {
  std::shared_ptr<TextureUpload> upload;
  std::string complaint;
};

// Clears the image only if it still shows this sprite; one set elsewhere stays. The texture ends
// first, while the sprite can still name it.
void Free(Image& image) {
  auto found = made->find(image.node().id());
  if (found == made->end()) return;
  Own<Sprite> sprite = std::move(found->second);
  made->erase(found);
  if (image.sprite() == sprite) image.SetSprite(nullptr);
  if (Texture* picture = sprite->texture()) picture->End();
  sprite->End();
}
}  // namespace

bool QueltLocalImage::IsLocal(const std::string& path) {
  std::string start = Text::Lower(std::string_view(path).substr(0, 8));
  std::error_code error;
  return !start.starts_with("http://") && !start.starts_with("https://") &&
         std::filesystem::is_regular_file(path, error);
}

Task<bool> QueltLocalImage::Show(std::string path, Ref<Image> image) {
  if (!image || !IsLocal(path)) co_return false;
  const uint32_t id = image->node().id();
  const int turn = ++turns.Get();
  // Larger pictures are halved until they fit: at a limit of 4096, 10000 becomes 5000, then 2500.
  auto reading = co_await Workers::Run([path, longest = Device::Capabilities().textureSize] {
    auto result = std::make_shared<::FileRead>();
    std::optional<std::string> bytes = Files::Read(path);
    if (!bytes) result->complaint = "Could not read " + path + ": " + Files::WhyNot();
    if (!bytes || bytes->empty()) return result;
    Pixels pixels;
    if (!Photo::Decode({reinterpret_cast<const uint8_t*>(bytes->data()), bytes->size()}, pixels).empty()) {
      result->complaint = "Not a picture: " + path;
      return result;
    }
    while (std::max(pixels.width, pixels.height) > longest) pixels = pixels.Halved();
    result->upload = std::make_shared<TextureUpload>(std::vector<Pixels>{std::move(pixels)}, TextureOptions{});
    return result;
  });
  if (!reading->upload) {
    if (!reading->complaint.empty()) Log::Warning("[QueltLocalImage] " + reading->complaint);
    co_return false;
  }
  // With turns 5 and 6 under way for a node, 6 arriving first settles 6 and 5 is dropped; in
  // order, both are shown.
  if (!image || turn < settled.Get()[id]) co_return false;
  settled.Get()[id] = turn;
  Davinci::release(image->node());
  Own<Sprite> sprite = Make<Sprite>(reading->upload->Finish());
  sprite->name = Link::LastPart(path);
  // Has to come before the new entry, which would overwrite the old sprite without ending it.
  Free(*image);
  made.Get()[id] = sprite;
  image->SetSprite(sprite);
  image->SetColor({1, 1, 1, 1});
  image->SetEnabled(true);
  image->node().SetActive(true);
  co_return true;
}

void QueltLocalImage::Forget(Image& image) {
  // A higher number than any Show begun so far, so those still reading give up.
  settled.Get()[image.node().id()] = ++turns.Get();
  Davinci::release(image.node());
  Free(image);
}
