/*
 * Holds the values of rooms and the tables of them. A table is a vector of entries in the order in
 * which they were set; once it grows past `Few`, a hash index over it joins in. Lookups go through
 * Place, which scans the vector or probes the index, while operator[] and Remove keep the two in
 * step. The index holds places, not pointers, so it stays right when the vector grows or is
 * copied.
 */
#include "rooms/wire/RoomValue.h"

#include <bit>

// Maps each key to its place plus one; 0 for an empty slot.
struct RoomTable::Index {
  // A removed entry leaves this, not 0: a search ends at 0 and would miss keys that were put
  // further on while this slot was taken.
  static constexpr uint32_t Gone = UINT32_MAX;
  std::vector<uint32_t> slots;
  // Counts Gone slots too, since Put doesn't take them again. So operator[] can tell when empty
  // slots, which end every search, run low.
  size_t used = 0;

  static size_t Hash(std::string_view text, bool byte) { return std::hash<std::string_view>()(text) + byte; }
  void Put(size_t hash, size_t place) {
    size_t at = hash & (slots.size() - 1);
    while (slots[at]) at = (at + 1) & (slots.size() - 1);
    slots[at] = static_cast<uint32_t>(place + 1);
    ++used;
  }
  // Erasing an entry moves the later ones down by one, and their slots must follow. With place 2
  // dropped, a slot of 3 becomes Gone and one of 5 becomes 4.
  void Drop(size_t place) {
    for (uint32_t& slot : slots) {
      if (slot == place + 1) {
        slot = Gone;
      } else if (slot > place + 1 && slot != Gone) {
        --slot;
      }
    }
  }
};

RoomValue::RoomValue() noexcept = default;
RoomValue::RoomValue(const RoomValue&) = default;
RoomValue::RoomValue(RoomValue&&) noexcept = default;
RoomValue::~RoomValue() = default;
RoomValue& RoomValue::operator=(const RoomValue&) = default;
RoomValue& RoomValue::operator=(RoomValue&&) noexcept = default;
bool RoomValue::operator==(const RoomValue&) const = default;
template <class T>
  requires IsOneOf<std::remove_cvref_t<T>, RoomValue::Any>
RoomValue::RoomValue(T&& value) : any_(std::forward<T>(value)) {}
// The constructor's body is known only to this source, so a type added to `Any` needs its line
// below, or other sources won't link.
#define TAKES(T)                            \
  template RoomValue::RoomValue(T&&);       \
  template RoomValue::RoomValue(const T&&); \
  template RoomValue::RoomValue(T&);        \
  template RoomValue::RoomValue(const T&);
TAKES(bool)
TAKES(uint8_t)
TAKES(int32_t)
TAKES(float)
TAKES(double)
TAKES(std::string)
TAKES(Bytes)
TAKES(Ints)
TAKES(Floats)
TAKES(RoomList)
TAKES(RoomTable)
TAKES(Vector3)
TAKES(Quaternion)
#undef TAKES

RoomTable::RoomTable() = default;
RoomTable::RoomTable(const RoomTable& other)
    : entries_(other.entries_), index_(other.index_ ? std::make_unique<Index>(*other.index_) : nullptr) {}
RoomTable::RoomTable(RoomTable&&) noexcept = default;
RoomTable::~RoomTable() = default;
// Copies first, then takes the copy over: a copy that throws leaves the old entries as they were.
RoomTable& RoomTable::operator=(const RoomTable& other) { return *this = RoomTable(other); }
RoomTable& RoomTable::operator=(RoomTable&&) noexcept = default;
size_t RoomTable::size() const { return entries_.size(); }
const RoomTable::Entry* RoomTable::begin() const { return entries_.data(); }
const RoomTable::Entry* RoomTable::end() const { return entries_.data() + entries_.size(); }

RoomTable::RoomTable(std::initializer_list<Entry> entries) {
  for (const Entry& entry : entries) (*this)[entry.key] = entry.value;
}

size_t RoomTable::Place(std::string_view text, bool byte) const {
  auto fits = [&](size_t place) {
    const RoomKey& key = entries_[place].key;
    return key.byte_ == byte && key.text_ == text;
  };
  if (!index_) {
    for (size_t place = 0; place < entries_.size(); ++place) {
      if (fits(place)) return place;
    }
    return None;
  }
  const std::vector<uint32_t>& slots = index_->slots;
  // `at` may run past the end, since the mask wraps it; this needs a power of two as the number of
  // slots.
  for (size_t at = Index::Hash(text, byte);; ++at) {
    uint32_t slot = slots[at & (slots.size() - 1)];
    if (!slot) return None;
    if (slot != Index::Gone && fits(slot - 1)) return slot - 1;
  }
}

const RoomValue* RoomTable::Find(const RoomKey& key) const {
  size_t place = Place(key.text_, key.byte_);
  return place == None ? nullptr : &entries_[place].value;
}

const RoomValue* RoomTable::Find(std::string_view key) const {
  size_t place = Place(key, false);
  return place == None ? nullptr : &entries_[place].value;
}

// The reference holds until the next new key or Remove, which may move the entries.
RoomValue& RoomTable::operator[](const RoomKey& key) {
  if (size_t place = Place(key.text_, key.byte_); place != None) return entries_[place].value;
  entries_.push_back({key, RoomValue()});
  // At most half of the slots get used. The 13th entry makes 64 slots (52 rounded up); if none was
  // removed, the 33rd finds 32 used and builds 256 anew. That also clears out Gone slots.
  if (index_ && index_->used * 2 < index_->slots.size()) {
    index_->Put(Index::Hash(key.text_, key.byte_), entries_.size() - 1);
  } else if (index_ || entries_.size() > Few) {
    index_ = std::make_unique<Index>();
    index_->slots.resize(std::bit_ceil(entries_.size() * 4));
    for (size_t place = 0; place < entries_.size(); ++place) {
      index_->Put(Index::Hash(entries_[place].key.text_, entries_[place].key.byte_), place);
    }
  }
  return entries_.back().value;
}

bool RoomTable::Remove(const RoomKey& key) {
  size_t place = Place(key.text_, key.byte_);
  if (place == None) return false;
  entries_.erase(entries_.begin() + static_cast<std::ptrdiff_t>(place));
  if (index_) index_->Drop(place);
  return true;
}

// A key occurs once in a table, so with equal sizes one direction is enough.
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
