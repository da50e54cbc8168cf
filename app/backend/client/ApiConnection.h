#pragma once
#include "base/Only.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "base/data/Json.h"
#include "engine/interface/graphics/Sprite.h"
#include "engine/scene/Component.h"
#include "engine/sound/SoundClip.h"
#include "rooms/web/WebRequest.h"

class Image;
class SpriteRenderer;

// Where the backend is, pictures and sounds from links, and what failures mean. What one wants to know from the backend
// or tell it goes through QueltCreatorApi.
class ApiConnection final : public Component {
 public:
  static constexpr int MaxLoggedChars = 1500, DefaultTimeoutSeconds = 20;
  static inline Only<ApiConnection> Instance;  // none before the first scene that has one

  std::string Domain;           // "https://example.org"
  std::string api = "/API/v1";  // before every route
  std::string ObjectsDomain;    // where stored files are; ends with a slash
  Own<Sprite> defaultImage;     // in place of a picture that is missing
  bool debugMode = false;       // writes what is sent and received

  std::string Link(std::string_view file) const;  // a stored file's link, made whole

  // Shows the picture behind a link, or the default one where there is none. The marker is seen while it loads;
  // `done` is told in the end, well or not. With a thumbnail size, no side is longer than so many pixels.
  void getCachedImage(const std::string& link, Image* image, Node* marker = nullptr, Action<> done = {},
                      int thumbnail = 0);
  void getCachedImage(const std::string& link, Action<> done, SpriteRenderer* renderer, Node* marker = nullptr,
                      int thumbnail = 0);
  void onFailLoadingCachedImage(Image* image) const;
  // Reads a picture that nobody else keeps, from a link or a file of this device. None: it can't be read.
  Task<Reading<Own<Sprite>>> getImageFromURL(std::string link);
  Task<Own<Sprite>> getImageFromFile(std::string path);
  struct Sound {
    Own<SoundClip> clip;
    std::string link;  // from which it came in the end: perhaps a file here
  };
  Task<Reading<Sound>> getAudioFromLink(std::string link);

  // Sends one that somebody prepared, and gives it up after so many seconds, or when nothing moves any more.
  Task<> SendWithTimeout(Own<WebRequest> request, int seconds);
  static Task<> SendWatched(Own<WebRequest> request, std::function<void()> eachFrame = {});

  static bool LooksOffline(std::string_view error);
  static bool LooksExpired(std::string_view error);
  static bool LoginRefused();  // the backend no longer takes the token of who is signed in
  static void NoteRefusal(int status, std::string_view error, const std::string& token);
  static inline PerRun<Event<>> LoginExpired;  // once for each token

  void DebugMessage(std::string_view text) const;
  void OnCreate() override;

 private:
  static Own<Sprite> MissingPicture();
  Task<Own<SoundClip>> FetchSound(std::string link, int seconds);
  static inline PerRun<std::string> refusedToken;
};
