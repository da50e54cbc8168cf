#pragma once
#include "base/Task.h"
#include "base/data/Record.h"

namespace Quelt::Creator {

struct ApiRequest;

// The one way to the backend, in the name of who is signed in. Each request is answered once, whatever came of it.
// Older routes answer with a record of their own:
//
//   Reading<TPSceneTemplate> scenes = co_await QueltCreatorApi::Post<TPSceneTemplate>("/scenes/getAll", space);
//   if (!scenes) Show(scenes.why);
//
// The others say whether it worked, and why not:
//
//   QueltCreatorApi::Reply reply = co_await QueltCreatorApi::Get("Library/usage/quizzes/" + id);
//   if (!reply.ok) ...  // reply.reason is a word that says why
class QueltCreatorApi {
 public:
  static constexpr int Seconds = 20;  // how long an answer may take, unless somebody gives it longer

  template <class T>
  static Task<Reading<T>> Get(std::string route, int seconds = Seconds) {
    return As<T>(Ask(std::move(route), {}, {}, seconds));
  }
  template <class T, class Q>
  static Task<Reading<T>> Post(std::string route, const Q& record, int seconds = Seconds) {
    return As<T>(Ask(std::move(route), Record::Write(record), {}, seconds));
  }

  struct Reply {
    bool ok = false;
    int64_t status = 0;         // of HTTP; 0 when nobody answered
    Json data;                  // a null if there is none
    std::string reason, error;  // "offline", "not_ready", "failed", or the backend's own word; a sentence for people
    Json body;                  // all of it, when it was an object
    bool NotReady() const { return reason == "not_ready"; }  // the backend doesn't offer this yet
    // Nobody can say whether the backend did what was asked. To ask again may help.
    bool Lost() const;
  };

  static std::string Base();  // ends with a slash
  static std::string Token();
  static Task<Reply> Get(std::string route) { return Send(std::move(route), {}); }
  static Task<Reply> Post(std::string route, const Json& body) { return Send(std::move(route), WriteJson(body)); }
  // With a text of JSON it is posted. Under the same key the backend makes a thing only once, however often it is
  // asked.
  static Task<Reply> Send(std::string route, std::optional<std::string> json, std::string key = {});
  // The same, asked up to three times while it gets lost: for what does no harm when it is done twice.
  static Task<Reply> Insist(std::string route, std::optional<std::string> json = {}, std::string key = {});

  struct Raw {
    std::string method, route, url, body, error;  // the error is empty on success
    int status = 0;
    bool connected = false, succeeded = false;
  };
  static Reply Read(const Raw& answer);  // on any thread
  // The answer as it came: where its status counts, and for large ones, whose tree shall never be on the main thread.
  using Answer = std::shared_ptr<const Raw>;
  static Task<Answer> Ask(std::string route, std::optional<std::string> json = {}, std::string key = {},
                          int seconds = Seconds);
  static Task<Answer> Ask(ApiRequest request);
  // Adds something with its files. If the answer gets lost, also with the program's end, the same upload again adds no
  // second one. It ends when its sender signs out.
  static Task<Answer> Upload(ApiRequest request);
  // An answer as a record. An empty one reads as a record with its defaults.
  template <class T>
  static Task<Reading<T>> As(Task<Answer> coming) {
    const Answer answer = co_await std::move(coming);
    if (!answer->error.empty()) co_return Reading<T>::Failed(WhyNot(*answer));
    if (answer->body.empty()) co_return T{};
    Reading<T> read = Record::Read<T>(answer->body);
    if (!read) read.why = Unreadable(read.why);
    co_return read;
  }

 private:
  static std::string WhyNot(const Raw& answer);
  static std::string Unreadable(const std::string& why);
};

}  // namespace Quelt::Creator

using Quelt::Creator::QueltCreatorApi;  // all features ask the backend, whatever their namespace
