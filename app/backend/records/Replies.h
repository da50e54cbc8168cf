#pragma once
#include "base/data/Record.h"

// The frame of requests and answers. Records have the names, and their members the keys, of what is sent.

// Most answers: `data` holds what was asked for, unless `error` says why it isn't there.
template <class T>
struct Reply {
  bool success = false;
  std::string error;
  std::optional<T> data;
  FIELDS(success, error, data)
  bool Good() const { return success && data; }
};

struct Error {
  std::string error;
  FIELDS(error)
};

struct Message {
  std::string message;
  FIELDS(message)
};

// What came of a simple action.
struct ApiDone {
  std::optional<bool> success;  // missing: the backend did not say
  std::optional<std::string> error, message;
  FIELDS(success, error, message)
  static bool Refused(const ApiDone* done) { return done && done->success == false; }
  static std::string Why(const ApiDone* done) { return done ? done->error.value_or(done->message.value_or("")) : ""; }
};
