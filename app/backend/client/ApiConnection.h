#pragma once
#include "app/backend/records/Accounts.h"
#include "app/backend/records/Replies.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "engine/interface/graphics/Sprite.h"
#include "engine/scene/Component.h"
#include "engine/sound/SoundClip.h"
#include "rooms/web/WebRequest.h"

class Image;
class SpriteRenderer;

// The one way to the backend's routes. Await an answer in a routine:
//
//   Reading<VersionModel> version = co_await api->ApiGet<VersionModel>("/tps/update");
//   if (!version) Show(version.why);
//
// An empty reply reads as a record with its defaults. With a token the request is that of its user.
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

  template <class R>
  Task<Reading<R>> ApiGet(std::string route, std::string token = {}, int timeout = DefaultTimeoutSeconds) {
    return ReadAs<R>(Get(std::move(route), std::move(token), timeout));
  }
  // A form whose only field "json" has the record. With a base it goes to that address instead of the backend's.
  template <class R, class Q>
    requires(!std::same_as<Q, std::vector<UploadFile>>)
  Task<Reading<R>> ApiPostFormData(std::string route, const Q& record, std::string token = {},
                                   double timeout = DefaultTimeoutSeconds, std::string base = {}) {
    return ReadAs<R>(PostForm(std::move(route), Written(record), std::move(token), timeout, std::move(base)));
  }
  // With files, in this order after the record. As long as bytes move it may take its time.
  using Progress = std::function<void(float fraction, uint64_t bytes)>;
  template <class R, class Q>
  Task<Reading<R>> ApiPostFormData(std::string route, std::vector<UploadFile> files, const Q& record, Progress progress,
                                   std::string token = {}) {
    return ReadAs<R>(
        PostFiles(std::move(route), std::move(files), Written(record), std::move(progress), std::move(token)));
  }
  struct RawAnswer {
    int status = 0;
    std::string body, error;  // the error is empty on success
  };
  template <class Q>
  Task<RawAnswer> ApiPostFormDataRaw(std::string route, const Q& record, std::string token = {},
                                     double timeout = DefaultTimeoutSeconds) {
    return PostRaw(std::move(route), Written(record), std::move(token), timeout);
  }
  // With the record itself as the body.
  template <class R, class Q>
  Task<Reading<R>> ApiPostJson(std::string route, const Q& record, std::string token = {}) {
    return ReadAs<R>(SendJson("POST", std::move(route), Written(record), std::move(token)));
  }
  template <class R, class Q>
  Task<Reading<R>> ApiPut(std::string route, const Q& record) {
    return ReadAs<R>(SendJson("PUT", std::move(route), Written(record), ""));
  }
  Task<Reading<UploadFile>> UploadAFile(std::string route, std::string picture) {  // a PNG
    return ReadAs<UploadFile>(PostPicture(std::move(route), std::move(picture)));
  }
  // Signing in or up: who is it, or what is wrong with the form.
  struct Login {
    std::optional<User> user;
    UserError error;       // without any text when the answer made no sense
    bool refused = false;  // by the backend, not by a fault on the way
    std::string reason;    // why it can't right now, as a word
  };
  Task<Login> ApiPostLogin(std::string route, User record);
  Task<Reading<std::string>> ApiDelete(std::string route, std::string token = {});

  // Shows the picture behind a link, or the default one where there is none. The marker is seen while it loads;
  // `done` is told in the end, well or not. With a thumbnail size, no side is longer than so many pixels.
  void getCachedImage(const std::string& link, Image* image, Node* marker = nullptr, Action<> done = {},
                      int thumbnail = 0);
  void getCachedImage(const std::string& link, Action<> done, SpriteRenderer* renderer, Node* marker = nullptr,
                      int thumbnail = 0);
  void onFailLoadingCachedImage(Image* image) const;
  // Those that nobody else keeps: from a link, or from a file of this device, where none means that it can't be read.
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

  static bool IsJsonString(std::string_view text);              // a whole JSON object
  static void TruncateLongStrings(Json& tree, size_t longest);  // of its values, however deep
  void DebugMessage(std::string_view text) const;
  void OnCreate() override;

 private:
  using Answer = Reading<std::string>;  // the body, or the text of the failure
  template <class Q>
  static std::string Written(const Q& record) {
    return Record::Write(record);
  }
  template <class R>
  Task<Reading<R>> ReadAs(Task<Answer> coming) {
    Answer answer = co_await std::move(coming);
    if (!answer) co_return Reading<R>::Failed(std::move(answer.why));
    if (answer->empty()) co_return R{};
    Reading<R> read = Record::Read<R>(*answer);
    if (!read) read.why = Unreadable(read.why);
    co_return read;
  }
  static std::string Unreadable(const std::string& why);

  void Trace(std::string_view route, std::string_view text) const;  // a DebugMessage, unless the route carries secrets
  Task<Answer> Get(std::string route, std::string token, int timeout);
  Task<RawAnswer> PostRaw(std::string route, std::string record, std::string token, double timeout,
                          std::string base = {});
  Task<Answer> PostForm(std::string route, std::string record, std::string token, double timeout, std::string base);
  Task<Answer> PostFiles(std::string route, std::vector<UploadFile> files, std::string record, Progress progress,
                         std::string token);
  Task<Answer> SendJson(std::string method, std::string route, std::string record, std::string token);
  Task<Answer> PostPicture(std::string route, std::string picture);
  static Own<Sprite> MissingPicture();
  Task<Own<SoundClip>> FetchSound(std::string link, int seconds);
  static inline PerRun<std::string> refusedToken;
};
