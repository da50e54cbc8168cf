#include "headsets/worn/HubService.h"

#include <sys/socket.h>

#include "base/Log.h"
#include "base/Text.h"
#include "base/data/Json.h"
#include "headsets/line/HubLine.h"
#include "headsets/pictures/VideoEncoder.h"

namespace Quelt::HeadsetHub {

using Crypto::HubSecurity;

namespace {
constexpr size_t MostOrders = 100;  // that wait while the program doesn't ask
constexpr size_t LongestName = 40;
constexpr int Sixteenths = 16;           // the sides of a cast are multiples of it
constexpr int64_t KeyEvery = 2'000'000;  // microseconds: films begin with such a picture
}  // namespace

// ---- one trainer's device

class HubService::Line final : public HubLine {
 public:
  Line(int socket, HubService& service) : HubLine(socket, service.loop_), service_(service) {}
  bool casts = false, mirrors = false;
  double heard = 0;
  bool Pairs() const { return pairing_.has_value(); }

 private:
  void OnBegin() override {
    heard = service_.setup_.clock();
    Say(HubWord::Hello, {service_.setup_.id, service_.setup_.name});
  }

  void OnWord(HubWord word, const Fields& fields) override {
    heard = service_.setup_.clock();
    if (word == HubWord::Pair && fields.size() == 3) return Pair(std::string(fields[0]), fields[1], fields[2]);
    if (word == HubWord::PairConfirm && fields.size() == 1 && pairing_) return ConfirmPairing(fields[0]);
    if (word == HubWord::Open && fields.size() == 3) return Open(std::string(fields[0]), fields[1], fields[2]);
    if (word == HubWord::OpenConfirm && fields.size() == 1 && opening_) return ConfirmOpening(fields[0]);
    Refuse("It said something out of turn");
  }

  void Pair(const std::string& trainer, std::string_view name, std::string_view share) {
    if (!HubSecurity::IsValidId(trainer)) return Refuse("That is no id");
    std::string code;
    {
      std::lock_guard hold(service_.lock_);
      Code& shown = service_.code_;
      if (!shown.used && service_.setup_.clock() < shown.until) code = shown.digits;
    }
    if (code.empty()) return Refuse("The headset shows no new code");
    HubSecurity::HeadsetPairing pairing(trainer, service_.setup_.id, code, share);
    if (!pairing.Valid()) return Refuse("That share is not valid");
    {
      // With the answer below, a stranger can tell whether their guess was right. They get one.
      std::lock_guard hold(service_.lock_);
      service_.code_.used = true;
      service_.code_.pairer = Text::Cut(Text::Trim(Text::Repaired(std::string(name))), LongestName);
    }
    Say(HubWord::PairReply, {pairing.PB(), *pairing.ConfirmB()});
    pairing_ = std::move(pairing);
    trainer_ = trainer;
  }

  void ConfirmPairing(std::string_view confirmation) {
    const std::optional<std::string> key = pairing_->OnConfirm(confirmation);
    pairing_.reset();
    const double now = service_.setup_.clock();
    {
      std::lock_guard hold(service_.lock_);
      // Give the wearer time to read who takes over.
      service_.code_.shownUntil = key ? now + CardShown : now;
      if (key) service_.keys_[trainer_] = *key;
    }
    if (!key) return Refuse("That was another code");
    if (service_.setup_.keep) service_.setup_.keep(trainer_, *key);
    Say(HubWord::Paired, {});
  }

  void Open(const std::string& trainer, std::string_view point, std::string_view nonce) {
    std::string key;
    {
      std::lock_guard hold(service_.lock_);
      const auto known = service_.keys_.find(trainer);
      if (known != service_.keys_.end()) key = known->second;
    }
    if (key.empty()) return Refuse("It isn't paired with this device");
    HubSecurity::HeadsetHandshake opening(trainer, service_.setup_.id, key, point, nonce);
    if (!opening.Valid) return Refuse("That is no handshake");
    Say(HubWord::OpenReply, {opening.EH, opening.NH, *opening.Proof});
    opening_ = std::move(opening);
  }

  void ConfirmOpening(std::string_view proof) {
    auto ciphers = opening_->OnConfirm(proof);
    opening_.reset();
    if (!ciphers) return Refuse("It isn't paired with this device");
    Say(HubWord::Opened, {});
    Seal(std::move(ciphers->send), std::move(ciphers->receive));
  }

  void Refuse(std::string_view why) {
    Say(HubWord::Refused, {why});
    pairing_.reset();
    opening_.reset();
  }

  void OnText(std::string_view text) override {
    heard = service_.setup_.clock();
    service_.Obey(*this, text);
  }

  void OnLost(const std::string&) override { service_.Forget(*this); }

  HubService& service_;
  std::string trainer_;
  std::optional<HubSecurity::HeadsetPairing> pairing_;
  std::optional<HubSecurity::HeadsetHandshake> opening_;
};

// ---- the service

HubService::HubService(Setup setup) : setup_(std::move(setup)), keys_(setup_.keys), heard_(setup_.clock()) {
  HubSecurity::RequireId(setup_.id);
  struct Again {
    static void Look(HubService* service) {
      service->Check();
      service->loop_.After(0.5, [service] { Look(service); });
    }
  };
  loop_.Do([this] { Again::Look(this); });
}

HubService::~HubService() {
  pictures_.Stop();
  loop_.DoAndWait([this] {
    for (const auto& line : std::exchange(lines_, {})) line->Cut();
  });
  loop_.Stop();
}

int HubService::Connect() {
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return -1;
  loop_.Do([this, socket = ends[1]] {
    const auto line = std::make_shared<Line>(socket, *this);
    lines_.push_back(line);
    line->Begin();
  });
  return ends[0];
}

void HubService::ShowCode(const std::string& code) {
  if (!HubSecurity::IsValidCode(code)) return;
  const double until = setup_.clock() + CodeLasts;
  std::lock_guard hold(lock_);
  code_ = {.digits = code, .until = until, .shownUntil = until};
}

void HubService::Obey(Line& line, std::string_view text) {
  const Reading<Json> order = ReadJson(text);
  if (!order || !order->is_object()) return;
  const std::string kind = TextOf(*order, "t");
  if (kind == "ping") return;
  if (kind == "watch") {  // past this service: by the headset's own mirroring
    line.mirrors = FlagOf(*order, "on");
    return CountWatchers();
  }
  if (kind == "quelt.cast.start" || kind == "quelt.cast.stop") {
    line.casts = kind == "quelt.cast.start";
    CountWatchers();
    if (!line.casts) return;  // others may still watch
    const Cast usual;
    std::lock_guard hold(lock_);
    cast_ = {std::clamp(IntOf(*order, "w", usual.width), Sixteenths, 4096) / Sixteenths * Sixteenths,
             std::clamp(IntOf(*order, "h", usual.height), Sixteenths, 4096) / Sixteenths * Sixteenths,
             std::clamp(IntOf(*order, "fps", usual.fps), 10, 60)};
    needsKey_ = true;
    return StartCast();
  }
  std::lock_guard hold(lock_);
  Order(std::string(text));
}

void HubService::Forget(Line& line) {
  if (line.Pairs()) {  // nobody else can use its code
    std::lock_guard hold(lock_);
    code_.shownUntil = 0;
  }
  std::erase_if(lines_, [&](const auto& one) { return one.get() == &line; });
  CountWatchers();
}

void HubService::CountWatchers() {
  int casting = 0, mirroring = 0;
  for (const auto& line : lines_) {
    casting += line->casts;
    mirroring += line->mirrors;
  }
  std::lock_guard hold(lock_);
  const bool wanted = Wanted();
  casting_ = casting;
  watchers_ = casting + mirroring;
  if (wanted && !Wanted()) Order(R"({"t":"quelt.cast.stop"})");
}

void HubService::Order(std::string json) {
  if (orders_.size() == MostOrders) orders_.pop_front();
  orders_.push_back(std::move(json));
}

void HubService::StartCast() {
  pictured_ = setup_.clock();
  Order(WriteJson({{"t", "quelt.cast.start"}, {"w", cast_.width}, {"h", cast_.height}, {"fps", cast_.fps}}));
}

void HubService::Check() {
  const double now = setup_.clock();
  double heard = 0;
  for (size_t i = lines_.size(); i-- > 0;) {
    const std::shared_ptr<Line> line = lines_[i];
    if (line->IsSealed()) heard = std::max(heard, line->heard);
    if (now - line->heard < LineSilent) continue;
    line->Cut();  // its device may have died without a word
    Forget(*line);
  }
  std::lock_guard hold(lock_);
  heard_ = std::max(heard_, heard);
  if (paused_ && now - heard_ > PauseAlone) {
    Order(R"({"t":"quelt.resume"})");
    heard_ = now;
  }
  // A new scene ends the cast, and the program doesn't begin it again by itself.
  if (Wanted() && now - pictured_ > CastSilent) StartCast();
}

// ---- what the program asks and tells

std::optional<std::string> HubService::poll() {
  std::lock_guard hold(lock_);
  if (orders_.empty()) return std::nullopt;
  std::string next = std::move(orders_.front());
  orders_.pop_front();
  return next;
}

std::optional<std::string> HubService::pairingCode() {
  std::lock_guard hold(lock_);
  return setup_.clock() < code_.shownUntil ? std::optional(code_.digits) : std::nullopt;
}

std::string HubService::pairingFor() {
  std::lock_guard hold(lock_);
  return code_.pairer;
}

int HubService::watchers() {
  std::lock_guard hold(lock_);
  return watchers_;
}

void HubService::reportStatus(const std::string& json) {
  const Reading<Json> status = ReadJson(json);
  {
    std::lock_guard hold(lock_);
    paused_ = status && FlagOf(*status, "paused");
  }
  loop_.Do([this, json] {
    for (const auto& line : lines_) line->SendText(json);
  });
}

void HubService::pushFrame(std::span<const uint8_t> nv12, int64_t time) {
  std::lock_guard hold(lock_);
  const size_t size = static_cast<size_t>(cast_.width) * static_cast<size_t>(cast_.height) * 3 / 2;
  if (nv12.size() != size) return;  // of a cast that was asked for before
  pictured_ = setup_.clock();
  waiting_.nv12.assign(nv12.begin(), nv12.end());
  waiting_.width = cast_.width;
  waiting_.height = cast_.height;
  waiting_.time = time;
  if (!std::exchange(encoding_, true)) pictures_.Do([this] { EncodeWaiting(); });
}

void HubService::SetDisplay(Taker taker) {
  const bool off = !taker;
  {
    std::lock_guard hold(lock_);
    const bool wanted = Wanted();
    display_ = std::move(taker);
    if (!wanted && Wanted()) StartCast();
    if (wanted && !Wanted()) Order(R"({"t":"quelt.cast.stop"})");
  }
  if (off) pictures_.DoAndWait([] {});
}

void HubService::EncodeWaiting() {
  Picture picture;
  Taker display;
  Cast cast;
  bool keyFrame, watched;
  {
    std::lock_guard hold(lock_);
    std::swap(picture, waiting_);
    encoding_ = false;
    display = display_;
    cast = cast_;
    watched = casting_ > 0;
    keyFrame = watched && std::exchange(needsKey_, false);
  }
  if (display) display(picture);
  if (!watched) return;
  if (!encoder_ || encoder_->width() != picture.width || encoder_->height() != picture.height) {
    encoder_ = std::make_unique<VideoEncoder>(picture.width, picture.height, cast.fps);
  }
  keyFrame = keyFrame || picture.time < keyed_ || picture.time - keyed_ >= KeyEvery;
  if (keyFrame) keyed_ = picture.time;
  encoder_->Encode(picture.nv12, picture.time, keyFrame, [this](std::string_view bytes, int64_t time, bool isKey) {
    loop_.Do([this, unit = std::string(bytes), time, isKey] {
      bool behind = false;
      for (const auto& line : lines_) {
        if (line->casts) behind = !line->SendPicture(unit, time, isKey) || behind;
      }
      if (!behind || isKey) return;
      std::lock_guard hold(lock_);
      needsKey_ = true;
    });
  });
}

}  // namespace Quelt::HeadsetHub
