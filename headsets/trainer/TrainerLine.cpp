#include "headsets/trainer/TrainerLine.h"

namespace Quelt::HeadsetHub {

using Crypto::HubSecurity;

TrainerLine::TrainerLine(int socket, NetLoop& loop, std::string trainerId, std::string trainerName)
    : HubLine(socket, loop), trainerId_(std::move(trainerId)), trainerName_(std::move(trainerName)) {}

std::shared_ptr<TrainerLine> TrainerLine::To(int socket, NetLoop& loop, std::string trainerId,
                                             std::string trainerName) {
  auto line = std::make_shared<TrainerLine>(socket, loop, std::move(trainerId), std::move(trainerName));
  line->OnLoop([](TrainerLine& self) { self.Begin(); });
  return line;
}

void TrainerLine::Pair(const std::string& code) {
  OnLoop([code](TrainerLine& self) {
    self.pairing_.emplace(self.trainerId_, self.headsetId_, code);
    self.Say(HubWord::Pair, {self.trainerId_, self.trainerName_, self.pairing_->PA()});
  });
}

void TrainerLine::Open(const std::string& key) {
  OnLoop([key](TrainerLine& self) {
    self.opening_.emplace(self.trainerId_, self.headsetId_, key);
    self.Say(HubWord::Open, {self.trainerId_, self.opening_->EC, self.opening_->NC});
  });
}

void TrainerLine::Tell(const std::string& json) {
  OnLoop([json](TrainerLine& self) { self.SendText(json); });
}

void TrainerLine::End() {
  OnLoop([](TrainerLine& self) { self.Cut(); });
}

void TrainerLine::SetPictures(PictureTaker taker) {
  OnLoop([taker](TrainerLine& self) { self.pictures_ = taker; });
}

std::vector<TrainerLine::News> TrainerLine::Take() {
  std::lock_guard hold(lock_);
  return std::exchange(news_, {});
}

void TrainerLine::Add(News news) {
  std::lock_guard hold(lock_);
  news_.push_back(std::move(news));
}

void TrainerLine::OnWord(HubWord word, const Fields& fields) {
  if (word == HubWord::Hello && fields.size() == 2 && headsetId_.empty() && HubSecurity::IsValidId(fields[0])) {
    headsetId_ = fields[0];
    return Add({News::Hello, headsetId_, std::string(fields[1])});
  }
  if (word == HubWord::PairReply && fields.size() == 2 && pairing_) {
    if (pairing_->OnReply(fields[0], fields[1])) return Say(HubWord::PairConfirm, {*pairing_->ConfirmA});
    pairing_.reset();
    return Add({News::Refused, "The headset shows another code"});
  }
  if (word == HubWord::Paired && pairing_ && pairing_->PairKey) {
    Add({News::Paired, *pairing_->PairKey});
    return pairing_.reset();
  }
  if (word == HubWord::OpenReply && fields.size() == 3 && opening_) {
    ready_ = opening_->OnReply(fields[0], fields[1], fields[2]);
    opening_.reset();
    if (ready_) return Say(HubWord::OpenConfirm, {ready_->ControllerProof});
    return Add({News::Refused, "The headset doesn't prove that it is the one"});
  }
  if (word == HubWord::Opened && ready_) {
    Seal(ready_->Send, ready_->Receive);
    ready_.reset();
    return Add({News::Opened});
  }
  if (word == HubWord::Refused && fields.size() == 1) {
    pairing_.reset();
    opening_.reset();
    ready_.reset();
    Add({News::Refused, std::string(fields[0].substr(0, 200))});
  }
}

void TrainerLine::OnPicture(std::string_view accessUnit, int64_t time, bool keyFrame) {
  if (pictures_) pictures_(accessUnit, time, keyFrame);
}

}  // namespace Quelt::HeadsetHub
