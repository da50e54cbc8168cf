#pragma once
#include "base/Task.h"
#include "rooms/web/Web.h"

// One HTTP request. Fill it in, `co_await request->Send(web)`, read what came. Dropping it ends it.
class WebRequest final : public Object {
 public:
  enum class Result { Running, Success, ConnectionError, HttpError, ProcessingError };
  struct Part {
    std::string name, data, fileName, type;  // without a file name it is a plain field
    std::string path = {};                   // of a file that is read while it is sent, instead of the data
  };
  using Fields = std::vector<std::pair<std::string, std::string>>;

  WebRequest(std::string method, std::string url);
  ~WebRequest() override;

  std::string method, url;
  Fields headers;
  int timeout = 0;                     // whole seconds, for all of it; 0: none
  void SetForm(const Fields& fields);  // URL-encoded
  void SetJson(std::string json);
  void SetBody(std::string bytes, const std::string& type);
  void SetParts(std::vector<Part> parts);  // multipart, in this order

  // Done in the frame in which it is noticed, whatever came of it; also after an Abort.
  Task<> Send(Web& web);
  void Abort();

  // While it runs.
  float UploadFraction() const;  // 0 to 1
  uint64_t Sent() const;
  uint64_t Received() const;
  uint64_t Expected() const;  // how much the other side says will come; 0 while it hasn't

  // Afterwards.
  bool Done() const { return result != Result::Running; }
  Result result = Result::Running;
  int status = 0;                                     // 0 when no answer came
  std::string body;                                   // also when the status is 400 or above
  std::string error;                                  // "401 Unauthorized", "cannot connect: ..."; empty on success
  std::string Answer(std::string_view header) const;  // in any case of letters

 private:
  struct Running;
  void Finish(Running& it);

  std::string body_, type_;
  std::vector<Part> parts_;
  std::shared_ptr<Running> running_;
  Web* web_ = nullptr;
  Fields answers_;
  uint64_t sent_ = 0, received_ = 0, expected_ = 0;
  TaskSource<> done_;
};
