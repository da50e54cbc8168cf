/*
 * Keeps a table as a plain vector of entries in the order in which they were set. There is no
 * index: a lookup compares keys from the front, so its time grows with the table. Keys stay unique
 * because operator[] looks for the key before it appends.
 */
#include "rooms/wire/Value.h"

Table::Table() = default;
Table::Table(const Table&) = default;
Table::Table(Table&&) noexcept = default;
Table::~Table() = default;
Table& Table::operator=(const Table&) = default;
Table& Table::operator=(Table&&) noexcept = default;
size_t Table::size() const { return entries_.size(); }
const Table::Entry* Table::begin() const { return entries_.data(); }
const Table::Entry* Table::end() const { return entries_.data() + entries_.size(); }

Table::Table(std::initializer_list<Entry> entries) {
  for (const Entry& entry : entries) (*this)[entry.key] = entry.value;
}

const Value* Table::Find(const Key& key) const {
  for (const Entry& entry : entries_) {
    if (entry.key == key) return &entry.value;
  }
  return nullptr;
}

// Byte keys have no text and are passed over: "a" doesn't find the byte 97.
const Value* Table::Find(std::string_view key) const {
  for (const Entry& entry : entries_) {
    if (const std::string* text = entry.key.text(); text && *text == key) return &entry.value;
  }
  return nullptr;
}

Value& Table::operator[](const Key& key) {
  for (Entry& entry : entries_) {
    if (entry.key == key) return entry.value;
  }
  // This may move the entries, so pointers from Find and earlier references no longer hold.
  return entries_.emplace_back(key, Value()).value;
}

bool Table::Remove(const Key& key) {
  return std::erase_if(entries_, [&](const Entry& entry) { return entry.key == key; }) > 0;
}

bool Table::operator==(const Table& other) const {
  if (size() != other.size()) return false;
  for (const Entry& entry : entries_) {
    const Value* value = other.Find(entry.key);
    if (!value || *value != entry.value) return false;
  }
  return true;
}

// A table within the table is replaced as a whole, not merged.
void Table::Merge(const Table& changes) {
  for (const Entry& entry : changes) {
    if (entry.value.IsNull()) {
      Remove(entry.key);
    } else {
      (*this)[entry.key] = entry.value;
    }
  }
}
