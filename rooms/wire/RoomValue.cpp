#include "rooms/wire/RoomValue.h"

RoomTable::RoomTable() = default;
RoomTable::RoomTable(const RoomTable&) = default;
RoomTable::RoomTable(RoomTable&&) noexcept = default;
RoomTable::~RoomTable() = default;
RoomTable& RoomTable::operator=(const RoomTable&) = default;
RoomTable& RoomTable::operator=(RoomTable&&) noexcept = default;
size_t RoomTable::size() const { return entries_.size(); }
const RoomTable::Entry* RoomTable::begin() const { return entries_.data(); }
const RoomTable::Entry* RoomTable::end() const { return entries_.data() + entries_.size(); }

RoomTable::RoomTable(std::initializer_list<Entry> entries) {
  for (const Entry& entry : entries) (*this)[entry.key] = entry.value;
}

const RoomValue* RoomTable::Find(const RoomKey& key) const {
  for (const Entry& entry : entries_) {
    if (entry.key == key) return &entry.value;
  }
  return nullptr;
}

const RoomValue* RoomTable::Find(std::string_view key) const {
  for (const Entry& entry : entries_) {
    if (const std::string* text = entry.key.text(); text && *text == key) return &entry.value;
  }
  return nullptr;
}

RoomValue& RoomTable::operator[](const RoomKey& key) {
  for (Entry& entry : entries_) {
    if (entry.key == key) return entry.value;
  }
  return entries_.emplace_back(key, RoomValue()).value;
}

bool RoomTable::Remove(const RoomKey& key) {
  return std::erase_if(entries_, [&](const Entry& entry) { return entry.key == key; }) > 0;
}

bool RoomTable::operator==(const RoomTable& other) const {
  if (size() != other.size()) return false;
  for (const Entry& entry : entries_) {
    const RoomValue* value = other.Find(entry.key);
    if (!value || *value != entry.value) return false;
  }
  return true;
}

void RoomTable::Merge(const RoomTable& changes) {
  for (const Entry& entry : changes) {
    if (entry.value.IsNull()) {
      Remove(entry.key);
    } else {
      (*this)[entry.key] = entry.value;
    }
  }
}
