/*
 * Turns typed messages into text and back, so that handlers can take a record, a Json or plain
 * text as their parameter. Write makes the text to send. Reader wraps a handler, and when a
 * message comes, the handler's parameter types choose the Give that calls it. Write and Read must
 * agree on the form of each type.
 */
#pragma once
#include "base/Action.h"
#include "base/data/Record.h"
#include "rooms/RoomPlayer.h"

namespace Quelt::Creator {

// A message between the devices of a room: who sent it and its text, which is read as the handler's parameter asks.
struct HubMessage {
  using Handler = Action<const HubMessage&>;
  std::string_view kind;
  RoomPlayer* by;
  // Refers to somebody else's string, so a message mustn't outlive its handling.
  const std::string& text;

  template <class T>
  static std::string Write(const T& message) {
    if constexpr (std::convertible_to<const T&, std::string_view>) {
      return std::string(std::string_view(message));
    } else if constexpr (std::same_as<T, Json>) {
      return WriteJson(message);
    } else {
      return Record::Write(message, Record::Blocks);
    }
  }
  template <class F>
  static Handler Reader(F handler) {
    return [handler](const HubMessage& message) { message.Give(handler, ParametersOf<F>()); };
  }
  template <class T, class U, class... P>
  static Handler Reader(T* object, void (U::*method)(P...)) {
    return {object, [object, method](const HubMessage& message) {
              message.Give([&](P... parameters) { (object->*method)(parameters...); }, Parameters<P...>());
            }};
  }

 private:
  template <class...>
  struct Parameters {};
  // A lambda goes by its operator(), which must be const and not generic; function pointers match
  // the case below.
  template <class F>
  struct Signature : Signature<decltype(&F::operator())> {};
  template <class R, class... P>
  struct Signature<R (*)(P...)> {
    using All = Parameters<P...>;
  };
  template <class R, class C, class... P>
  struct Signature<R (C::*)(P...) const> {
    using All = Parameters<P...>;
  };
  template <class F>
  using ParametersOf = typename Signature<F>::All;

  template <class F>
  void Give(const F& handler, Parameters<RoomPlayer*>) const {
    handler(by);
  }
  template <class F, class T>
  void Give(const F& handler, Parameters<RoomPlayer*, T>) const {
    using Value = std::remove_cvref_t<T>;
    // Plain text goes through unparsed, also when it is empty.
    if constexpr (std::same_as<Value, std::string>) {
      handler(by, text);
    } else {
      // An empty text gives a value with its defaults. One that can't be read is logged, and the
      // handler isn't called.
      Reading<Value> read = text.empty() ? Reading<Value>(Value{}) : Read<Value>();
      if (!read) return Unreadable(read.why);
      handler(by, *read);
    }
  }
  template <class T>
  Reading<T> Read() const {
    if constexpr (std::same_as<T, Json>) {
      return ReadJson(text);
    } else {
      return Record::Read<T>(text, Record::Blocks);
    }
  }
  void Unreadable(const std::string& why) const;
};

}  // namespace Quelt::Creator
