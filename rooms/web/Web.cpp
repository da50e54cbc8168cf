/*
 * Decides which certificates and network addresses are accepted, and carries finished work from
 * other threads to the one that calls Pump. Trust and SetHome keep what they are told by host and
 * port; TlsFor hands out a context and Secure sets up a libcurl handle by the first, MayReach
 * judges by the second. One lock guards this and the posted work. OpenStream lets libcurl connect,
 * then gives the bare socket away on the network loop.
 */
#include "rooms/web/Web.h"

#include <fcntl.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <openssl/err.h>
#include <openssl/ssl.h>
#include <unistd.h>

#include "base/Log.h"
#include "rooms/web/PublicFile.h"
#include "rooms/web/Transfers.h"

namespace {
// A certificate that stands for itself: nobody has signed it, and it was made by whatever the clock showed then.
void TakeAsItIs(SSL_CTX* context) {
  // PARTIAL_CHAIN lets a certificate that is no root end the chain when it is in the context's
  // store. NO_CHECK_TIME passes over the dates. The chain itself is still verified.
  X509_VERIFY_PARAM_set_flags(SSL_CTX_get0_param(context), X509_V_FLAG_PARTIAL_CHAIN | X509_V_FLAG_NO_CHECK_TIME);
}

SSL_CTX* MakeContext() {
  SSL_CTX* context = SSL_CTX_new(TLS_client_method());
  SSL_CTX_set_min_proto_version(context, TLS1_2_VERSION);
  SSL_CTX_set_options(context, SSL_OP_NO_RENEGOTIATION | SSL_OP_IGNORE_UNEXPECTED_EOF);
  return context;
}
}  // namespace

Web::Web() : transfers_(std::make_unique<Transfers>()) {}

Web::~Web() {
  // The order matters. A finishing stream calls into `loop_`, so libcurl's thread ends first; the
  // loop stops next; the contexts go last, when no line on the loop needs them.
  transfers_.reset();
  loop_.Stop();
  loop_.Drop();
  for (auto& [place, trusted] : trusted_) SSL_CTX_free(trusted.context);
  for (SSL_CTX* context : replaced_) SSL_CTX_free(context);
  SSL_CTX_free(everybody_);
}

Web::Address Web::Parse(std::string_view url) {
  Address address;
  bool known = false;
  for (auto [scheme, secure] : {std::pair("https://", true), {"http://", false}, {"wss://", true}, {"ws://", false}}) {
    if (!url.starts_with(scheme)) continue;
    url.remove_prefix(std::strlen(scheme));
    address.secure = secure;
    known = true;
    break;
  }
  size_t end = url.find_first_of("/?#");
  std::string_view host = url.substr(0, end);
  address.path = end == std::string_view::npos ? "/" : url.substr(end, url.find('#') - end);
  if (!address.path.starts_with('/')) address.path.insert(0, "/");
  int port = address.secure ? 443 : 80;
  size_t colon = host.rfind(':');
  // The last colon starts a port only if no ']' follows: in `[::1]` it belongs to the address
  // itself. An empty number, as in `host:`, fails to parse.
  if (colon != std::string_view::npos && host.find(']', colon) == std::string_view::npos) {
    std::string_view number = host.substr(colon + 1);
    auto read = std::from_chars(number.data(), number.data() + number.size(), port);
    if (read.ec != std::errc() || read.ptr != number.data() + number.size() || port < 1 || port > 65535) return {};
    host = host.substr(0, colon);
  }
  if (host.starts_with('[') && host.ends_with(']')) host = host.substr(1, host.size() - 2);
  bool clean = std::all_of(url.begin(), url.end(), [](unsigned char c) { return c > 32 && c != 127; });
  if (!known || host.empty() || host.find('@') != std::string_view::npos || !clean) return {};
  address.host = host;
  address.port = port;
  return address;
}

void Web::Trust(std::string_view url, const std::filesystem::path& certificate) {
  Address address = Parse(url);
  Expect(address.port, "No address to trust: " + std::string(url));
  SSL_CTX* context = MakeContext();
  // The context is kept even when this fails: with nothing loaded it accepts no certificate, which
  // is how the address gets refused. The error queue is emptied because a leftover entry could be
  // taken for a failure of a later TLS call.
  if (SSL_CTX_load_verify_file(context, certificate.c_str()) != 1) {
    Log::Warning("[Web] " + certificate.string() + " is no certificate; " + address.host + " will be refused.");
    ERR_clear_error();
  }
  TakeAsItIs(context);
  std::lock_guard hold(lock_);
  Trusted& trusted = trusted_[Place(address)];
  if (trusted.context) replaced_.push_back(trusted.context);  // a line may still use it
  trusted = {certificate, context};
}

void Web::SetHome(std::string_view address) {
  std::lock_guard hold(lock_);
  home_ = Place(Parse(address));
}

bool Web::MayReach(const Address& place, const std::string& ip) {
  // Through a proxy nobody sees where it leads.
  static const bool proxy =
      std::ranges::any_of(std::array{"http_proxy", "https_proxy", "HTTPS_PROXY", "all_proxy", "ALL_PROXY"},
                          [](const char* name) { return std::getenv(name) != nullptr; });
  const bool isPublic = PublicFile::IsPublic(ip);
  std::lock_guard hold(lock_);
  // Only reaching home itself changes this flag, so it follows the device from one network to
  // another. With home last reached at a public ip and no proxy, a link to an ip that isn't public
  // is refused; with home at one that isn't public, it is allowed.
  if (Place(place) == home_) homeIsOutside_ = isPublic && !proxy;
  return isPublic || !homeIsOutside_ || Place(place) == home_;
}

ssl_ctx_st* Web::TlsFor(const Address& address) {
  if (!address.secure) return nullptr;
  std::lock_guard hold(lock_);
  auto found = trusted_.find(Place(address));
  if (found != trusted_.end()) return found->second.context;
  if (!everybody_) {  // reads some hundred certificates
    everybody_ = MakeContext();
    SSL_CTX_set_default_verify_paths(everybody_);
  }
  return everybody_;
}

void Web::Secure(void* curl, const std::string& url) {
  Address address = Parse(url);
  std::lock_guard hold(lock_);
  auto found = trusted_.find(Place(address));
  if (found == trusted_.end()) return;
  // libcurl builds its own context, so it gets the file rather than ours. Without the null CAPATH
  // the system's directory of authorities could count as well.
  curl_easy_setopt(curl, CURLOPT_CAINFO, found->second.certificate.c_str());
  curl_easy_setopt(curl, CURLOPT_CAPATH, nullptr);
  curl_easy_setopt(
      curl, CURLOPT_SSL_CTX_FUNCTION, +[](CURL*, void* context, void*) {
        TakeAsItIs(static_cast<SSL_CTX*>(context));
        return CURLE_OK;
      });
}

void Web::Post(std::function<void()> work) {
  std::lock_guard hold(lock_);
  posted_.push_back(std::move(work));
}

void Web::Pump() {
  std::vector<std::function<void()>> work;
  {
    std::lock_guard hold(lock_);
    work.swap(posted_);
  }
  // Run without the lock, so a piece may call Post; what it posts waits for the next Pump.
  for (auto& piece : work) piece();
}

bool Web::HasNetwork() {
  ifaddrs* all = nullptr;
  if (getifaddrs(&all) != 0) return true;
  bool found = false;
  for (ifaddrs* one = all; one; one = one->ifa_next) {
    bool address = one->ifa_addr && (one->ifa_addr->sa_family == AF_INET || one->ifa_addr->sa_family == AF_INET6);
    found |= address && (one->ifa_flags & IFF_UP) && !(one->ifa_flags & IFF_LOOPBACK);
  }
  freeifaddrs(all);
  return found;
}

void Web::OpenStream(const std::string& host, int port, Opened opened) {
  struct Stream final : Transfers::Transfer {
    Opened opened;
    NetLoop* loop = nullptr;
    char reason[CURL_ERROR_SIZE] = "";
    void OnDone(CURLcode outcome) override {
      int socket = -1;
      Problem problem = Problem::None;
      if (outcome == CURLE_OK) {
        curl_socket_t own = CURL_SOCKET_BAD;
        curl_easy_getinfo(handle, CURLINFO_ACTIVESOCKET, &own);
        // libcurl closes its own when the handle goes; the stream stays open through ours.
        if (own != CURL_SOCKET_BAD) socket = fcntl(own, F_DUPFD_CLOEXEC, 0);
      }
      if (socket < 0) {
        problem = outcome == CURLE_URL_MALFORMAT                                                    ? Problem::Address
                  : outcome == CURLE_COULDNT_RESOLVE_HOST || outcome == CURLE_COULDNT_RESOLVE_PROXY ? Problem::Name
                                                                                                    : Problem::Connect;
      }
      std::string error = reason[0] ? reason : curl_easy_strerror(outcome);
      loop->Do([opened = std::move(opened), socket, problem, error] { opened(socket, problem, error); });
    }
  };
  auto stream = std::make_shared<Stream>();
  stream->opened = std::move(opened);
  stream->loop = &loop_;
  CURL* curl = stream->handle = curl_easy_init();
  bool six = host.find(':') != std::string::npos;
  std::string url = "http://" + (six ? "[" + host + "]" : host) + ":" + std::to_string(port) + "/";
  curl_easy_setopt(curl, CURLOPT_URL, url.c_str());
  // CONNECT_ONLY stops once the connection stands, so no request goes to the host; the http
  // address only carries host and port. The connection is a fresh one because its socket is given
  // away.
  curl_easy_setopt(curl, CURLOPT_CONNECT_ONLY, 1L);
  curl_easy_setopt(curl, CURLOPT_FRESH_CONNECT, 1L);
  curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT, 15L);
  curl_easy_setopt(curl, CURLOPT_ERRORBUFFER, stream->reason);
  // For an http address libcurl would not look at https_proxy by itself. The first of these that
  // is set and not empty wins, and the tunnel makes an HTTP proxy pass a plain stream to the host.
  for (const char* name : {"https_proxy", "HTTPS_PROXY", "all_proxy", "ALL_PROXY"}) {
    const char* proxy = getenv(name);
    if (!proxy || !*proxy) continue;
    curl_easy_setopt(curl, CURLOPT_PROXY, proxy);
    curl_easy_setopt(curl, CURLOPT_HTTPPROXYTUNNEL, 1L);
    break;
  }
  transfers_->Start(std::move(stream));
}
