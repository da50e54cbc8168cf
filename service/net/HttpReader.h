#pragma once
#include "service/net/Http.h"

// Reads requests out of what a connection brings, piece by piece. Takes only what can be read in a single way:
// one length or none, no chunks, whole lines.
class HttpReader {
 public:
  static constexpr size_t MaxHead = 32 << 10, MaxHeaders = 100, MaxBody = 512u << 20;
  static constexpr size_t SmallBody = 64 << 10;  // anybody may send so much; it is held in memory
  // Asking: the head of a large request is read, and somebody has to say whether the rest may come.
  enum class State { Head, Asking, Body, Ready, Refused };

  // Takes what belongs to the current request and leaves the rest for the next one.
  State Take(std::string_view& bytes);
  State state() const { return state_; }
  void Admit(std::shared_ptr<Upload> into);             // ends the asking; none: there is no room for it
  const HttpRequest& head() const { return request_; }  // a large body joins it once it is whole
  size_t length() const { return length_; }             // of the body
  HttpRequest Next();                                   // hands the finished request over and begins afresh
  bool begun() const { return state_ != State::Head || !head_.empty(); }
  bool keepAlive() const { return keepAlive_; }
  bool waitsForConsent() const { return expectsContinue_ && state_ == State::Body; }
  void Consented() { expectsContinue_ = false; }
  int refusal() const { return refusal_; }  // the status that says why

  static bool Decode(std::string_view text, std::string& into, bool plusIsSpace);

 private:
  size_t Taken() const { return upload_ ? upload_->size() : request_.body.size(); }
  State ReadHead();
  State Refuse(int status);
  bool ReadTarget(std::string_view target);

  State state_ = State::Head;
  std::string head_;
  HttpRequest request_;
  std::shared_ptr<Upload> upload_;
  size_t length_ = 0;
  int refusal_ = 0;
  bool keepAlive_ = true, expectsContinue_ = false;
};
