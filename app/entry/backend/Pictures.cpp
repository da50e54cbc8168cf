/*
 * Loads pictures by link through Davinci, cached and without fading, into an image or a sprite
 * renderer. A marker shows while loading and is hidden at the end, before the caller's callback
 * runs. Empty and undecodable links don't reach the loader.
 */
#include "app/entry/backend/ApiConnection.h"
#include "app/entry/content/Davinci.h"
#include "app/making/library/QueltObjectKinds.h"
#include "base/Log.h"

// Pictures of the backend, into whatever shows them.

using Quelt::UI::QueltObjectKinds;

namespace {

// Holds the marker by a Ref and tests it when called, since it may be gone by the time the picture
// arrives.
Action<> HidingMarker(Node* marker, Action<> then) {
  return [shown = Ref<Node>(marker), then = std::move(then)] {
    if (shown) shown->SetActive(false);
    then();
  };
}

}  // namespace

void ApiConnection::getCachedImage(const std::string& link, Image* image, Node* marker, Action<> done, int thumbnail) {
  if (!image) return marker ? marker->SetActive(false) : void();
  if (link.empty()) {
    Davinci::release(*image);
    image->SetSprite(defaultImage);
    return;
  }
  if (QueltObjectKinds::Undecodable(link)) {
    Davinci::release(*image);
    image->SetSprite(defaultImage);
    if (marker) marker->SetActive(false);
    return done();
  }
  if (marker) marker->SetActive(true);
  // Copies all it needs instead of capturing the connection, because it may run after this call
  // has returned.
  auto failed = [link, shown = Ref<Image>(image), fallback = defaultImage](const std::string& why) {
    Log::Warning("Got error : " + why + " " + link);
    if (shown) shown->SetSprite(fallback);
  };
  Own<Davinci> loading = Davinci::get();
  loading->load(Link(link)).into(*image).setFadeTime(0).setCached(true).asThumbnail(thumbnail);
  loading->withErrorAction(Action<const std::string&>(failed)).withEndAction(HidingMarker(marker, std::move(done))).start();
}

void ApiConnection::getCachedImage(const std::string& link, Action<> done, SpriteRenderer* renderer, Node* marker, int thumbnail) {
  // Here the renderer keeps its sprite, also when loading fails; no default picture is set.
  if (link.empty() || !renderer || QueltObjectKinds::Undecodable(link)) return done();
  if (marker) marker->SetActive(true);
  auto failed = [link](const std::string& why) { Log::Warning("Got error : " + why + " " + link); };
  Own<Davinci> loading = Davinci::get();
  loading->load(Link(link)).into(*renderer).setFadeTime(0).setCached(true).asThumbnail(thumbnail);
  loading->withErrorAction(Action<const std::string&>(failed)).withEndAction(HidingMarker(marker, std::move(done))).start();
}
