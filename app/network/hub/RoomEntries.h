#pragma once
#include <memory>
#include <unordered_map>

#include "app/network/hub/QueltCreatorNet.h"
#include "base/Log.h"

namespace Quelt::Creator {

// Follows the room's values whose names begin in one way. Looks at all of them when the room is here, after a dropped
// line and when the deciding device changes; at each when somebody writes it, this device included.
class RoomWatch : public Object {
 protected:
  explicit RoomWatch(std::string beginning);
  virtual void Look(const std::string& key) = 0;  // it may have changed
  virtual void LookAtAll() = 0;
  virtual void Forget() = 0;  // the room was left
  const std::string beginning_;

  template <class T>
  static std::string Write(const T& value) {
    return HubMessage::Write(value);
  }
  template <class T>
  static std::optional<T> Read(const std::string& key, std::string_view text) {
    if constexpr (std::same_as<T, std::string>) {
      return std::string(text);
    } else {
      Reading<T> read = ::Record::Read<T>(text, ::Record::Blocks);
      if (read) return std::move(*read);
      Log::Warning("[RoomEntries] '" + key + "' can't be read: " + read.why);
      return std::nullopt;
    }
  }

 private:
  void HearChanges(const RoomTable& changes);
  void HearRoom(bool in);
};

// The values that the room keeps under one prefix, each a record or a text, by what follows the prefix. Whoever listens
// to `Changed` and `Refilled` needs no line about joining, dropped lines or the next deciding device.
//
//   RoomEntries<GateState> gates{"gt."};
//   gates.Changed.Listen(this, &Gates::Show);  // void(const std::string& id, const Entry& before, const Entry& now)
template <class T>
class RoomEntries final : public RoomWatch {
 public:
  using Entry = std::shared_ptr<const T>;  // null: there is none
  explicit RoomEntries(std::string prefix) : RoomWatch(std::move(prefix)) {
    if (!QueltCreatorNet::Online() || QueltCreatorNet::Here()) LookAtAll();
  }
  Event<const std::string&, const Entry&, const Entry&> Changed;
  Event<> Refilled;  // after several of these; also when the room was left, and all of them with it

  const std::unordered_map<std::string, Entry>& all() const { return all_; }
  Entry Find(std::string_view id) const {
    const auto found = all_.find(std::string(id));
    return found == all_.end() ? nullptr : found->second;
  }
  // For everybody. With `changes`: together with what else is then written to the room.
  void Put(const std::string& id, const T& value) const { QueltCreatorNet::SetRoomInfo(Key(id), Write(value)); }
  void Put(RoomTable& changes, const std::string& id, const T& value) const { changes[Key(id)] = Write(value); }
  void Remove(const std::string& id) const { QueltCreatorNet::SetRoomInfo(Key(id), RoomValue()); }
  void Remove(RoomTable& changes, const std::string& id) const { changes[Key(id)] = RoomValue(); }

 private:
  std::string Key(const std::string& id) const { return beginning_ + id; }
  void Take(const std::string& id, std::string_view text) {
    Entry next;
    if (!text.empty()) {
      std::optional<T> read = Read<T>(Key(id), text);
      if (!read) return;
      next = std::make_shared<const T>(std::move(*read));
    }
    const Entry before = Find(id);
    if (before == next || (before && next && *before == *next)) return;
    if (next)
      all_[id] = next;
    else
      all_.erase(id);
    Changed(id, before, next);
  }
  void Look(const std::string& key) override {
    // Our own later value counts more than an older one that comes back.
    Take(key.substr(beginning_.size()), std::string(QueltCreatorNet::RoomInfo(key)));
  }
  void LookAtAll() override {
    std::unordered_map<std::string, Entry> gone = all_;
    for (const auto& [key, text] : QueltCreatorNet::RoomInfoStartingWith(beginning_)) {
      const std::string id = key.substr(beginning_.size());
      gone.erase(id);
      Take(id, text);
    }
    for (const auto& [id, _] : gone) Take(id, {});
    Refilled();
  }
  void Forget() override {
    all_.clear();
    Refilled();
  }

  std::unordered_map<std::string, Entry> all_;
};

// One value of the room, read from the start. Without one, and outside of rooms, it is as new.
//
//   RoomRecord<MusicState> music{"mu"};
//   music.Changed.Listen(this, &Music::Follow);
//
// Any learner's device may decide, also one with a changed program. If the record has lists or numbers that something
// is looked up with, give it `void Bound()`: it is called after each reading, and brings them into their limits.
template <class T>
class RoomRecord final : public RoomWatch {
 public:
  explicit RoomRecord(std::string key) : RoomWatch(std::move(key)) { LookAtAll(); }
  Event<> Changed;

  const T& operator*() const { return value_; }
  const T* operator->() const { return &value_; }
  void Put(const T& value) const {
    if (std::string text = Write(value); text != text_) QueltCreatorNet::SetRoomInfo(beginning_, std::move(text));
  }

 private:
  void Look(const std::string& key) override {
    if (key == beginning_) LookAtAll();
  }
  void LookAtAll() override { Take(QueltCreatorNet::RoomInfo(beginning_)); }
  void Forget() override { Take({}); }
  void Take(std::string_view text) {
    if (text == text_) return;
    text_ = text;
    value_ = text_.empty() ? T{} : Read<T>(beginning_, text_).value_or(T{});
    if constexpr (requires { value_.Bound(); }) value_.Bound();
    Changed();
  }

  std::string text_;
  T value_{};
};

}  // namespace Quelt::Creator
