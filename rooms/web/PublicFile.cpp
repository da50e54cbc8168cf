/*
 * Loads a file into memory from an address that others chose. Get sets up the transfer, whose
 * callbacks check the IP address and count the bytes, and note in Coming why they stopped it.
 * OnDone makes the file or a reason of that and posts it to the main thread. Files of our own
 * service skip the address check, but their redirects aren't followed.
 */
#include "rooms/web/PublicFile.h"

#include <arpa/inet.h>

#include "rooms/net/HttpReason.h"
#include "rooms/web/Transfers.h"

namespace {

struct Range {
  uint32_t first;
  int bits;
};
constexpr uint32_t Ip(uint32_t a, uint32_t b = 0, uint32_t c = 0) { return a << 24 | b << 16 | c << 8; }
constexpr Range Special[] = {{Ip(0), 8},
                             {Ip(10), 8},
                             {Ip(100, 64), 10},
                             {Ip(127), 8},
                             {Ip(169, 254), 16},
                             {Ip(172, 16), 12},
                             {Ip(192), 24},
                             {Ip(192, 0, 2), 24},
                             {Ip(192, 88, 99), 24},
                             {Ip(192, 168), 16},
                             {Ip(198, 18), 15},
                             {Ip(198, 51, 100), 24},
                             {Ip(203, 0, 113), 24},
                             {Ip(224), 3}};

struct Coming final : Transfers::Transfer {
  Web* web = nullptr;
  std::shared_ptr<TaskSource<Reading<std::string>>> done;  // the main thread's
  std::string body;
  size_t most = 0;
  bool isTooLarge = false, isPrivate = false;

  void OnDone(CURLcode outcome) override {
    long status = 0;
    curl_easy_getinfo(handle, CURLINFO_RESPONSE_CODE, &status);
    std::string why;
    // The flags are asked before the outcome: when a callback stops the transfer, curl reports
    // just a general error, which wouldn't tell the reason.
    if (isTooLarge || outcome == CURLE_FILESIZE_EXCEEDED)
      why = PublicFile::TooLarge;
    else if (isPrivate || outcome == CURLE_UNSUPPORTED_PROTOCOL)
      why = "it is no public https address";
    else if (outcome != CURLE_OK)
      why = curl_easy_strerror(outcome);
    else if (status != 200)
      why = std::to_string(status) + " " + HttpReason(static_cast<int>(status));
    auto answer = std::make_shared<Reading<std::string>>(why.empty() ? Reading(std::move(body))
                                                                     : Reading<std::string>::Failed(why));
    web->Post([done = std::move(done), answer] { done->Complete(std::move(*answer)); });
  }
};

}  // namespace

bool PublicFile::IsPublic(const std::string& ip) {
  in_addr four;
  if (inet_pton(AF_INET, ip.c_str(), &four) == 1) {
    const uint32_t number = ntohl(four.s_addr);
    return std::ranges::none_of(Special,
                                [&](const Range& range) { return (number ^ range.first) >> (32 - range.bits) == 0; });
  }
  in6_addr six;
  // Text that is no address of either kind counts as not public.
  if (inet_pton(AF_INET6, ip.c_str(), &six) != 1) return false;
  const uint8_t* part = six.s6_addr;
  // Public IPv6 addresses begin with 2 or 3. These ranges among them lead back to IPv4 addresses, or are only for
  // examples.
  const bool special = (part[0] == 0x20 && part[1] == 0x01 && (part[2] < 2 || (part[2] == 0x0d && part[3] == 0xb8))) ||
                       (part[0] == 0x20 && part[1] == 0x02);
  return (part[0] & 0xe0) == 0x20 && !special;
}

Task<Reading<std::string>> PublicFile::Get(Web& web, PublicFile file) {
  // Without the slash, a longer host name that merely begins like `own` would match too.
  const bool ours = !file.own.empty() && file.url.starts_with(file.own + "/");
  const auto coming = std::make_shared<Coming>();
  coming->web = &web;
  coming->done = std::make_shared<TaskSource<Reading<std::string>>>();
  coming->most = file.most;
  CURL* curl = coming->handle = curl_easy_init();
  auto set = [curl](CURLoption option, auto value) { curl_easy_setopt(curl, option, value); };
  set(CURLOPT_URL, file.url.c_str());
  set(CURLOPT_PROTOCOLS_STR, ours ? "http,https" : "https");
  set(CURLOPT_REDIR_PROTOCOLS_STR, "https");
  set(CURLOPT_FOLLOWLOCATION, ours ? 0L : 1L);
  set(CURLOPT_MAXREDIRS, 10L);
  set(CURLOPT_NOSIGNAL, 1L);
  set(CURLOPT_TIMEOUT, static_cast<long>(file.seconds));
  set(CURLOPT_MAXFILESIZE_LARGE, static_cast<curl_off_t>(file.most));
  if (ours) {
    web.Secure(curl, file.url);
  } else {
    set(CURLOPT_PROXY, "");  // whose address would be checked in place of the file's
    set(CURLOPT_PREREQDATA, coming.get());
    set(
        CURLOPT_PREREQFUNCTION, +[](void* to, char* ip, char*, int, int) {
          // Curl calls this once connected but before it sends the request, and again after a
          // redirect. So the check sees the address really in use, whatever the name resolved to
          // earlier.
          static_cast<Coming*>(to)->isPrivate = !IsPublic(ip);
          return static_cast<Coming*>(to)->isPrivate ? CURL_PREREQFUNC_ABORT : CURL_PREREQFUNC_OK;
        });
  }
  set(CURLOPT_WRITEDATA, coming.get());
  set(
      CURLOPT_WRITEFUNCTION, +[](char* bytes, size_t size, size_t count, Coming* to) {
        const size_t more = size * count;
        // The size limit set above works from the length the server announces; this one holds
        // without it. With 90 of 100 bytes there, 10 more are taken, but 11 end the transfer.
        to->isTooLarge = to->body.size() + more > to->most;
        if (to->isTooLarge) return size_t{0};  // ends it
        to->body.append(bytes, more);
        return more;
      });
  // Taken before the start, since OnDone moves `done` away and may run before Start returns.
  const Task<Reading<std::string>> done = coming->done->task();
  web.transfers().Start(coming);
  return done;
}
