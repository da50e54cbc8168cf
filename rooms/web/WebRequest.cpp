/*
 * Carries one HTTP request from the main thread through libcurl and back. Send moves what is
 * needed into a shared Running, sets its callbacks and starts it; on libcurl's thread these
 * callbacks collect headers and body and publish the progress in atomics. OnDone posts the result
 * through Web, and in the next Pump Finish moves it into the request and completes the task. The
 * request is found again by its number in `web.requests`, so one that was dropped meanwhile is
 * never touched.
 */
#include "rooms/web/WebRequest.h"

#include "base/Text.h"
#include "rooms/net/HttpReason.h"
#include "rooms/web/KeptFiles.h"
#include "rooms/web/Transfers.h"
#include "rooms/web/UrlPart.h"

namespace {
// A stranger's link may lead to an endless answer. Limit each answer, and all running ones together, so that they can't
// fill the memory.
constexpr size_t LargestAnswer = 512 << 20, MostAnswers = 1 << 30;
std::atomic<size_t> allComing = 0;  // bytes of those that come now
}  // namespace

// The part of a request that both threads see. The body and the answer belong to the network thread until it is done.
struct WebRequest::Running final : Transfers::Transfer {
  ~Running() override {
    // An answer counts towards the common limit until its Running goes, not just until its last
    // byte has come.
    allComing -= counted;
    curl_slist_free_all(headers);
    curl_mime_free(mime);
  }
  void OnDone(CURLcode outcome) override;
  void HandBack();

  Web* web = nullptr;
  uint64_t number = 0;
  std::string upload, body, error;
  std::vector<Part> parts;
  Fields answers;
  int status = 0;
  size_t counted = 0;  // bytes among `allComing`
  bool isTooLarge = false, isInside = false;
  CURLcode outcome = CURLE_OK;
  curl_slist* headers = nullptr;
  curl_mime* mime = nullptr;
  std::atomic<uint64_t> sent = 0, received = 0, toSend = 0, toReceive = 0;
  char reason[CURL_ERROR_SIZE] = "";
};

namespace {
// As forms write it.
std::string Encode(std::string_view text) { return Text::Replace(UrlPart(text), "%20", "+"); }
}  // namespace

WebRequest::WebRequest(std::string method, std::string url) : method(std::move(method)), url(std::move(url)) {}

// Abort only marks the transfer, which others may still hold and which ends later on its own
// thread. Taking the number out of `requests` makes the posted result find nobody.
WebRequest::~WebRequest() {
  if (!running_) return;
  web_->transfers().Abort(*running_);
  web_->requests.erase(running_->number);
}

// The last setter wins: this drops earlier parts, as SetParts drops an earlier body and its type.
void WebRequest::SetBody(std::string bytes, const std::string& type) {
  body_ = std::move(bytes);
  type_ = type;
  parts_.clear();
}

void WebRequest::SetJson(std::string json) { SetBody(std::move(json), "application/json"); }

// The fields `a` = `b c` and `d` = `&+` become `a=b+c&d=%26%2B`. A plus in the text is already %2B
// when %20 turns into one, so the two stay apart.
void WebRequest::SetForm(const Fields& fields) {
  std::string form;
  for (auto& [name, value] : fields) {
    if (!form.empty()) form += '&';
    form.append(Encode(name)).append("=").append(Encode(value));
  }
  SetBody(std::move(form), "application/x-www-form-urlencoded");
}

void WebRequest::SetParts(std::vector<Part> parts) {
  body_.clear();
  type_.clear();
  parts_ = std::move(parts);
}

Task<> WebRequest::Send(Web& web) {
  Expect(!running_ && !Done(), "A request is sent once: " + method + " " + url);
  web_ = &web;
  running_ = std::make_shared<Running>();
  Running& it = *running_;
  it.web = &web;
  it.number = ++web.lastRequest;
  web.requests[it.number] = this;
  // libcurl doesn't copy what POSTFIELDS points to, so the bytes move to where they live as long
  // as the handle, even if the request is dropped.
  it.upload = std::move(body_);
  it.parts = std::move(parts_);
  CURL* curl = it.handle = curl_easy_init();
  auto set = [curl](CURLoption option, auto value) { curl_easy_setopt(curl, option, value); };
  set(CURLOPT_URL, url.c_str());
  set(CURLOPT_PROTOCOLS_STR, KeptFiles::Has(url) ? "file" : "http,https");
  set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https");  // nobody out there points us at our own files
  set(CURLOPT_MAXFILESIZE_LARGE, static_cast<curl_off_t>(LargestAnswer));  // where the other side says how much comes
  set(CURLOPT_FOLLOWLOCATION, 1L);
  set(CURLOPT_MAXREDIRS, 10L);
  set(CURLOPT_ERRORBUFFER, it.reason);
  set(CURLOPT_TIMEOUT_MS, static_cast<long>(timeout * 1000 / Web::Pace));
  web.Secure(curl, url);
  // libcurl calls this check when a connection stands, before it sends the request, and again
  // after a redirect, so each hop is judged by the ip really connected to. A refusal ends as
  // CURLE_ABORTED_BY_CALLBACK, just like an Abort; `isInside` lets Finish tell them apart.
  if (!KeptFiles::Has(url)) {
    set(CURLOPT_PREREQDATA, &it);
    set(
        CURLOPT_PREREQFUNCTION, +[](Running* to, char* ip, char*, int, int) {
          const char* place = nullptr;  // after redirects
          curl_easy_getinfo(to->handle, CURLINFO_EFFECTIVE_URL, &place);
          to->isInside = !to->web->MayReach(Web::Parse(place ? place : ""), ip);
          return to->isInside ? CURL_PREREQFUNC_ABORT : CURL_PREREQFUNC_OK;
        });
  }

  if (!it.parts.empty()) {
    it.mime = curl_mime_init(curl);
    for (const Part& part : it.parts) {
      curl_mimepart* made = curl_mime_addpart(it.mime);
      curl_mime_name(made, part.name.c_str());
      if (part.path.empty()) {
        curl_mime_data(made, part.data.data(), part.data.size());
      } else if (curl_mime_filedata(made, part.path.c_str()) != CURLE_OK) {
        // The failure is only noted here. Below, the request then skips libcurl and goes straight
        // to HandBack, so the caller still gets the result in a later Pump. The buffer began as
        // zeros and its last byte is spared, so the text stays terminated.
        it.outcome = CURLE_READ_ERROR;
        ("can't read " + part.path).copy(it.reason, sizeof it.reason - 1);
      }
      if (!part.fileName.empty()) curl_mime_filename(made, part.fileName.c_str());
      if (!part.type.empty()) curl_mime_type(made, part.type.c_str());
    }
    set(CURLOPT_MIMEPOST, it.mime);
  } else if (!type_.empty() || method == "POST" || method == "PUT") {
    set(CURLOPT_POST, 1L);
    set(CURLOPT_POSTFIELDS, it.upload.data());
    set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(it.upload.size()));
    // With an empty type nothing follows the colon, which makes libcurl leave the header out
    // instead of adding its own default for a POST.
    it.headers = curl_slist_append(it.headers, ("Content-Type: " + type_).c_str());
  }
  // CUSTOMREQUEST changes only the word in the request line, so a PUT keeps the body that was set
  // up above as for a POST.
  if (method == "HEAD") {
    set(CURLOPT_NOBODY, 1L);
  } else if (method != "GET" && method != "POST") {
    set(CURLOPT_CUSTOMREQUEST, method.c_str());
  }
  // A name without a value becomes `Name;`, libcurl's spelling for a header that is sent empty;
  // `Name:` would take the header out instead.
  for (auto& [name, value] : headers) {
    // One header a line, whatever somebody typed into a value.
    std::string line = name + (value.empty() ? ";" : ": " + value);
    // The value `a\r\nB: c` goes out as `aB: c`, part of the same header.
    std::erase_if(line, [](char c) { return c == '\r' || c == '\n'; });
    it.headers = curl_slist_append(it.headers, line.c_str());
  }
  set(CURLOPT_HTTPHEADER, it.headers);

  set(CURLOPT_WRITEDATA, &it);
  set(
      CURLOPT_WRITEFUNCTION, +[](char* bytes, size_t size, size_t count, Running* to) {
        const size_t more = size * count;
        // Checked before the block is added: an answer that holds exactly 512 MiB is refused one
        // more byte, and so is any answer once all together hold 1 GiB. Taking 0 bytes ends the
        // transfer with CURLE_WRITE_ERROR, and the flag tells Finish the real reason.
        to->isTooLarge = to->body.size() + more > LargestAnswer || allComing + more > MostAnswers;
        if (to->isTooLarge) return size_t{0};  // ends it
        allComing += more;
        to->counted += more;
        to->body.append(bytes, more);
        return more;
      });
  set(CURLOPT_HEADERDATA, &it);
  set(
      CURLOPT_HEADERFUNCTION, +[](char* bytes, size_t size, size_t count, Running* to) {
        std::string_view line(bytes, size * count);
        // Each status line starts a new set, so only the headers of the last answer remain. Names
        // are kept in lower case, which Answer relies on.
        if (line.starts_with("HTTP/")) to->answers.clear();  // of a redirect, or of a "continue"
        size_t colon = line.find(':');
        if (colon != std::string_view::npos) {
          to->answers.emplace_back(Text::Lower(line.substr(0, colon)), Text::Trim(line.substr(colon + 1)));
        }
        return size * count;
      });
  set(CURLOPT_NOPROGRESS, 0L);
  set(CURLOPT_XFERINFODATA, &it);
  set(
      CURLOPT_XFERINFOFUNCTION, +[](Running* to, curl_off_t downAll, curl_off_t down, curl_off_t upAll, curl_off_t up) {
        to->toReceive = static_cast<uint64_t>(downAll);
        to->received = static_cast<uint64_t>(down);
        to->toSend = static_cast<uint64_t>(upAll);
        to->sent = static_cast<uint64_t>(up);
        // Anything but 0 ends the transfer with CURLE_ABORTED_BY_CALLBACK, the same outcome that
        // Transfers gives an unwanted one.
        return to->unwanted ? 1 : 0;
      });
  Task<> task = done_.task();
  if (it.outcome == CURLE_OK)
    web.transfers().Start(running_);
  else
    it.HandBack();
  return task;
}

void WebRequest::Running::OnDone(CURLcode how) {
  outcome = how;
  long code = 0;
  curl_easy_getinfo(handle, CURLINFO_RESPONSE_CODE, &code);
  status = static_cast<int>(code);
  curl_easy_setopt(handle, CURLOPT_ERRORBUFFER, nullptr);  // it would write there again as it is put away
  HandBack();
}

void WebRequest::Running::HandBack() {
  // The captured pointer keeps Running alive until the main thread gets to it. Numbers only count
  // up, so a late result can't meet a newer request.
  web->Post([self = std::static_pointer_cast<Running>(shared_from_this())] {
    auto found = self->web->requests.find(self->number);
    if (found == self->web->requests.end()) return;
    WebRequest* request = found->second;
    self->web->requests.erase(found);
    request->Finish(*self);
  });
}

void WebRequest::Finish(Running& it) {
  Own<WebRequest> keep(owned() ? this : nullptr);  // whoever waits may drop it
  // Saved before `running_` is emptied, because from then on Sent, Received and Expected read
  // these copies.
  sent_ = it.sent;
  received_ = it.received;
  expected_ = it.toReceive;
  std::shared_ptr<Running> last = std::move(running_);
  body = std::move(it.body);
  answers_ = std::move(it.answers);
  status = it.outcome == CURLE_OK ? it.status : 0;
  if (it.outcome == CURLE_OK && status >= 400) {
    result = Result::HttpError;
    error = std::to_string(status) + " " + HttpReason(status);
  } else if (it.outcome == CURLE_OK) {
    result = Result::Success;
  } else {
    // Callers tell by these words whether the device is offline.
    it.isTooLarge |= it.outcome == CURLE_FILESIZE_EXCEEDED;
    std::string reason = it.isTooLarge ? "it is too large" : it.reason[0] ? it.reason : curl_easy_strerror(it.outcome);
    if (it.isTooLarge) body.clear();
    result = Result::ConnectionError;
    switch (it.outcome) {
      case CURLE_COULDNT_RESOLVE_HOST:
      case CURLE_COULDNT_RESOLVE_PROXY: error = "cannot resolve the host: " + reason; break;
      case CURLE_COULDNT_CONNECT: error = "cannot connect: " + reason; break;
      case CURLE_OPERATION_TIMEDOUT: error = "timed out: " + reason; break;
      case CURLE_ABORTED_BY_CALLBACK:
        if (it.isInside) result = Result::ProcessingError;
        error = it.isInside ? "this link of others leads to a private address" : "aborted";
        break;
      case CURLE_URL_MALFORMAT:
      case CURLE_UNSUPPORTED_PROTOCOL:
      case CURLE_FILE_COULDNT_READ_FILE:
      case CURLE_READ_ERROR:
      case CURLE_WRITE_ERROR:
      case CURLE_FILESIZE_EXCEEDED:
      case CURLE_OUT_OF_MEMORY:
        result = Result::ProcessingError;
        error = reason;
        break;
      default: error = "network error: " + reason;
    }
  }
  done_.Complete();
}

void WebRequest::Abort() {
  if (running_) web_->transfers().Abort(*running_);
}

// 1 once done, whatever came of it, and 0 while libcurl doesn't know the total yet. With 3 of 12
// bytes sent it is 0.25.
float WebRequest::UploadFraction() const {
  if (!running_) return Done() ? 1.0f : 0.0f;
  uint64_t all = running_->toSend;
  return all ? static_cast<float>(static_cast<double>(running_->sent) / static_cast<double>(all)) : 0;
}

uint64_t WebRequest::Sent() const { return running_ ? running_->sent.load() : sent_; }

uint64_t WebRequest::Received() const { return running_ ? running_->received.load() : received_; }

uint64_t WebRequest::Expected() const { return running_ ? running_->toReceive.load() : expected_; }

// The first header of that name counts. One that is missing and one that is empty both give an
// empty text.
std::string WebRequest::Answer(std::string_view header) const {
  std::string name = Text::Lower(header);
  for (auto& [own, value] : answers_) {
    if (own == name) return value;
  }
  return {};
}
