/*
 * Shows a picture file from this device in an Image, reading and decoding it on a worker. Two maps
 * by node id carry the state: a counter that lets only the latest request for a node show its
 * result, and the sprite made for that node, which Forget takes away again.
 */
#include "app/entry/content/QueltLocalImage.h"

#include "app/entry/content/Davinci.h"
#include "app/entry/content/Link.h"
#include "base/Files.h"
#include "base/PerRun.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "engine/render/Device.h"
#include "engine/render/TextureUpload.h"

namespace {
PerRun<std::map<uint32_t, Own<Sprite>>> made;  // by node
PerRun<std::map<uint32_t, int>> asked;

struct Reading {
  std::shared_ptr<TextureUpload> upload;
  bool read = false, empty = false;
};
}  // namespace

bool QueltLocalImage::IsLocal(const std::string& path) {
  std::string start = Text::Lower(std::string_view(path).substr(0, 8));
  return !path.empty() && !start.starts_with("http://") && !start.starts_with("https://") && Files::Exists(path);
}

Task<bool> QueltLocalImage::Show(std::string path, Ref<Image> image) {
  if (!image || !IsLocal(path)) co_return false;
  const uint32_t id = image->node().id();
  // Two requests for one node get turns 1 and 2. If the first finishes last, it finds 2 here and
  // gives up.
  const int turn = ++asked.Get()[id];
  auto reading = co_await Workers::Run([path, longest = Device::Can().textureSize] {
    auto result = std::make_shared<::Reading>();
    std::optional<std::string> bytes = Files::Read(path);
    result->read = bytes.has_value();
    result->empty = !bytes || bytes->empty();
    Pixels pixels;
    // Decode answers with something non-empty when it fails; upload then stays null, which Show
    // takes as failure.
    if (result->empty || !Pixels::Decode({reinterpret_cast<const uint8_t*>(bytes->data()), bytes->size()}, pixels).empty()) return result;
    while (std::max(pixels.width, pixels.height) > longest) pixels = pixels.Halved();
    result->upload = std::make_shared<TextureUpload>(std::vector<Pixels>{std::move(pixels)}, TextureOptions{});
    return result;
  });
  if (!reading->upload) {
    if (!reading->read) Log::Warning("[QueltLocalImage] Could not read " + path);
    else if (!reading->empty) Log::Warning("[QueltLocalImage] Not a picture: " + path);
    co_return false;
  }
  if (!image || asked.Get()[id] != turn) co_return false;  // another one was picked meanwhile
  // Gives up the node's claim on a linked picture, which could otherwise arrive later and replace
  // this one.
  Davinci::release(image->node());
  Own<Sprite> sprite = Make<Sprite>(reading->upload->Finish());
  sprite->name = Link::LastPart(path);
  // Has to come before the new sprite is stored, or it would erase the new entry instead of the
  // old one.
  Forget(*image);
  made.Get()[id] = sprite;
  image->SetSprite(sprite);
  image->SetColor({1, 1, 1, 1});
  image->SetEnabled(true);
  image->node().SetActive(true);
  co_return true;
}

void QueltLocalImage::Forget(Image& image) {
  auto found = made->find(image.node().id());
  if (found == made->end()) return;
  // A sprite that someone else has set since then stays.
  if (image.sprite() == found->second) image.SetSprite(nullptr);
  made->erase(found);
}
