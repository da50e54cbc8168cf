/*
 * Brings pictures from links or local files into images, sprite renderers or bare sprites. For a
 * target on the screen it shows a marker, hands link and target to Davinci and has the marker
 * hidden at the end; undecodable links are turned away before that. The tasks that return a sprite
 * get the bytes themselves, decode them on a worker and make the texture afterwards. After a
 * failed load an Image gets the default picture, while for a renderer there is only a log line.
 */
#include "app/backend/client/ApiConnection.h"
#include "app/files/downloads/Link.h"
#include "app/files/downloads/QueltObjectKinds.h"
#include "app/files/pictures/Davinci.h"
#include "base/Log.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "engine/device/Texture.h"
#include "engine/files/Photo.h"

// Pictures of the backend, into whatever shows them.

using Quelt::UI::QueltObjectKinds;

namespace {

// Hides first, then calls on. The marker may be null from the start or gone by then; the action
// that follows runs either way.
Action<> HidingMarker(Node* marker, Action<> then) {
  return [shown = Ref<Node>(marker), then = std::move(then)] {
    if (shown) shown->SetActive(false);
    then();
  };
}

// On a worker. Without a width it is no picture.
Pixels Decode(const std::string& file) {
  Pixels pixels;
  if (!Photo::Decode({reinterpret_cast<const uint8_t*>(file.data()), file.size()}, pixels).empty()) return {};
  return pixels;
}

Own<Sprite> Placed(const Pixels& pixels) {
  auto sprite = Make<Sprite>(Make<Texture>(pixels));
  sprite->pivot = {};
  return sprite;
}

}  // namespace

// Two hills and a sun, in the greys of the interface.
Own<Sprite> ApiConnection::MissingPicture() {
  constexpr int Width = 320, Height = 180;
  constexpr Vector3 Below{30, 41, 54}, Above{42, 56, 71}, Sun{92, 112, 131}, Far{62, 80, 98}, Near{51, 67, 83};
  Pixels pixels(Width, Height);
  for (int y = 0; y < Height; ++y) {
    for (int x = 0; x < Width; ++x) {
      Vector2 at{static_cast<float>(x), static_cast<float>(y)};
      Vector3 color = Below + (Above - Below) * (at.y / Height);
      // inside counts pixels from the edge inwards: the sun is full up to 14 from its centre and
      // gone at 15. Later layers cover earlier ones, so the near hill comes last.
      auto lay = [&](Vector3 over, float inside) {
        color = color + (over - color) * Clamp01(inside);
      };  // soft along its edge
      lay(Sun, 15 - (at - Vector2{112, 122}).Length());
      lay(Far, (120 - at.y - std::abs(at.x - 190) * 1.05f) * 0.7f);
      lay(Near, (88 - at.y - std::abs(at.x - 128) * 0.95f) * 0.7f);
      uint8_t* pixel = pixels.At(x, y);
      for (int i = 0; i < 3; ++i) pixel[i] = static_cast<uint8_t>(color[i]);
      pixel[3] = 255;
    }
  }
  return Make<Sprite>(Make<Texture>(pixels));
}

void ApiConnection::getCachedImage(const std::string& link, Image* image, Node* marker, Action<> done, int thumbnail) {
  if (!image) return marker ? marker->SetActive(false) : void();
  if (link.empty() || QueltObjectKinds::Undecodable(link)) {
    // Without this, a picture asked for earlier could still arrive and replace the default one.
    Davinci::release(*image);
    onFailLoadingCachedImage(image);
    if (marker) marker->SetActive(false);  // also that of the picture it showed or awaited before
    // done is called for a link that can't be decoded, but not for an empty one.
    return link.empty() ? void() : done();
  }
  // Shown before the start; the other way round, a load that ended at once would leave the marker
  // standing.
  if (marker) marker->SetActive(true);
  Action<const std::string&> failed{this, [this, link, shown = Ref<Image>(image)](const std::string& why) {
                                      Log::Warning("Got error : " + why + " " + link);
                                      onFailLoadingCachedImage(shown.Get());
                                    }};
  Own<Davinci> loading = Davinci::get();
  loading->load(Link(link)).into(*image).setFadeTime(0).setCached(true).asThumbnail(thumbnail);
  loading->withErrorAction(failed).withEndAction(HidingMarker(marker, std::move(done))).start();
}

void ApiConnection::onFailLoadingCachedImage(Image* image) const {
  if (image) image->SetSprite(defaultImage);
}

void ApiConnection::getCachedImage(const std::string& link, Action<> done, SpriteRenderer* renderer, Node* marker,
                                   int thumbnail) {
  // Unlike with an Image, done is called here for an empty link or a missing target too.
  if (link.empty() || !renderer || QueltObjectKinds::Undecodable(link)) {
    if (marker) marker->SetActive(false);
    return done();
  }
  if (marker) marker->SetActive(true);
  auto failed = [link](const std::string& why) { Log::Warning("Got error : " + why + " " + link); };
  Own<Davinci> loading = Davinci::get();
  loading->load(Link(link)).into(*renderer).setFadeTime(0).setCached(true).asThumbnail(thumbnail);
  loading->withErrorAction(Action<const std::string&>(failed))
      .withEndAction(HidingMarker(marker, std::move(done)))
      .start();
}

Task<Reading<Own<Sprite>>> ApiConnection::getImageFromURL(std::string link) {
  auto request = Make<WebRequest>("GET", ::Link::Normal(Link(link)));
  co_await SendWithTimeout(request, DefaultTimeoutSeconds);
  std::string problem = request->error;
  if (problem.empty()) {
    Pixels pixels = co_await Workers::Run([file = std::move(request->body)] { return Decode(file); });
    // No width means that the bytes didn't decode. The log gets the exact problem, the caller the
    // same message for either failure.
    if (pixels.width > 0) co_return Placed(pixels);
    problem = "not a picture";
  }
  Log::Error(problem);
  co_return Reading<Own<Sprite>>::Failed("Failed to load image");
}

Task<Own<Sprite>> ApiConnection::getImageFromFile(std::string path) {
  // A file that can't be read goes on as empty bytes and meets the same check of the width, which
  // gives the caller null.
  Pixels pixels = co_await Workers::Run([path = std::move(path)] { return Decode(Files::Read(path).value_or("")); });
  co_return pixels.width > 0 ? Placed(pixels) : nullptr;
}
