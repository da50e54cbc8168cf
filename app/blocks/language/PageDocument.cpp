/*
 * Turns JSON into pages of blocks and back, and keeps whatever can be read of a damaged page. Text
 * is parsed to a tree first, then the record reader walks it and calls the converters here for
 * block lists, arguments and sockets, which call one another for blocks inside blocks. They answer
 * true even where something is broken and count the loss in variables of the thread. FromTree
 * clears that count before it reads and logs it afterwards, so one page has to be read on one
 * thread from start to end.
 */
#include "app/blocks/language/PageDocument.h"

#include "base/Log.h"
#include "base/Text.h"
#include "base/words/Dates.h"

namespace {

// Counts unreadable parts of the page that this thread reads.
thread_local int leftOut = 0;
// Has a meaning only while leftOut is above 0, as the next first loss overwrites it.
thread_local std::string firstWhy;

void LeaveOut(const std::string& why) {
  if (leftOut++ == 0) firstWhy = why;
}

// An object that has "roots", as a page does, stays a literal even if it has a "type" too.
bool LooksLikeBlock(const Json& value) {
  return value.is_object() && PartOf(value, "type").is_string() && !value.contains("roots");
}

// Member by member once something in it is wrong, so that the rest of the block stays.
void ReadBlock(UnifiedBlock& block, const Json& from) {
  const RecordKind& kind = RecordKind::Of<UnifiedBlock>();
  JsonRules rules;
  if (kind.Read(&block, from, rules)) return;
  // The failed attempt may have filled some fields already, so the second pass starts from an
  // empty block.
  block = {};
  for (const auto& [name, value] : from.get_ref<const Json::object_t&>()) {
    // Each member is read as an object of its own, so a bad "x" costs only "x". This needs a
    // reader that leaves the fields alone whose names are absent.
    Json member = Json::object();
    member[name] = value;
    if (!kind.Read(&block, member, rules)) LeaveOut(rules.why);
  }
}

}  // namespace

SocketValue::SocketValue() = default;
SocketValue::SocketValue(Json typed) : literal(std::move(typed)) {}
SocketValue::SocketValue(UnifiedBlock nested) : block_(std::make_unique<UnifiedBlock>(std::move(nested))) {}
// Copies the nested block with all that is in it, so that two sockets never own the same one.
SocketValue::SocketValue(const SocketValue& other)
    : literal(other.literal), block_(other.block_ ? std::make_unique<UnifiedBlock>(*other.block_) : nullptr) {}
SocketValue::SocketValue(SocketValue&& other) noexcept = default;
SocketValue::~SocketValue() = default;
// The parameter is already a copy or a moved value, so the swap can't fail halfway, and the old
// content goes away with the parameter.
SocketValue& SocketValue::operator=(SocketValue other) noexcept {
  literal.swap(other.literal);
  block_.swap(other.block_);
  return *this;
}

bool SocketValue::JsonConverter::Read(SocketValue& value, const Json& from, JsonRules&) {
  value = SocketValue();
  if (LooksLikeBlock(from)) {
    value.block_ = std::make_unique<UnifiedBlock>();
    ReadBlock(*value.block_, from);
  } else {
    value.literal = from;
  }
  return true;
}

void SocketValue::JsonConverter::Write(const SocketValue& value, Json& to, JsonRules& rules) {
  // A block wins over a literal, should both be set.
  if (value.block_)
    RecordKind::Of<UnifiedBlock>().Write(value.block_.get(), to, rules);
  else
    to = value.literal;
}

bool ArgumentsConverter::Read(std::optional<BlockArguments>& arguments, const Json& from, JsonRules& rules) {
  // Emplaced before the check: arguments that are no object end up present but empty, and the
  // block still counts as read.
  arguments.emplace();
  return !from.is_object() || KindOf<BlockArguments>().read(&*arguments, from, rules);
}

void ArgumentsConverter::Write(const std::optional<BlockArguments>& arguments, Json& to, JsonRules& rules) {
  if (arguments) KindOf<BlockArguments>().write(&*arguments, to, rules);
}

bool BlockListConverter::Read(std::vector<UnifiedBlock>& blocks, const Json& from, JsonRules&) {
  blocks.clear();
  if (!from.is_array()) {
    // Null passes silently as an empty list; anything else that is no list is counted as a loss.
    if (!from.is_null()) LeaveOut(": a list of blocks is no list");
    return true;
  }
  blocks.reserve(from.size());
  for (const Json& item : from) {
    if (item.is_object())
      ReadBlock(blocks.emplace_back(), item);
    else if (!item.is_null())
      LeaveOut(": something in a list of blocks is no block");
  }
  return true;
}

void BlockListConverter::Write(const std::vector<UnifiedBlock>& blocks, Json& to, JsonRules& rules) {
  KindOf<std::vector<UnifiedBlock>>().write(&blocks, to, rules);
}

const SocketValue* UnifiedBlock::Find(std::string_view socket) const {
  // Keys are in lower case, so "Speed" finds "speed". The pointer leads into Arguments and holds
  // only until that entry goes.
  if (!Arguments || socket.empty()) return nullptr;
  std::string key = Text::Lower(socket);
  auto found = Arguments->find(key);
  return found == Arguments->end() ? nullptr : &found->second;
}

Reading<UnifiedPageDocument> UnifiedPageDocument::FromTree(const Json& tree) {
  // Losses of an earlier page on this thread must not count for this one.
  leftOut = 0;
  auto page = Record::Read<UnifiedPageDocument>(tree);
  if (page && leftOut > 0) {
    Log::Warning("[Pages] " + std::to_string(leftOut) + " thing(s) of page '" + page->PageName +
                 "' can't be read and were left out, first" + firstWhy);
  }
  return page;
}

Reading<UnifiedPageDocument> UnifiedPageDocument::Read(std::string_view text) {
  Reading<Json> tree = ReadJson(text);
  return tree ? FromTree(*tree) : Reading<UnifiedPageDocument>::Failed(std::move(tree.why));
}

std::string UnifiedPageDocument::Now() { return Dates::Utc(Dates::Now(), 7); }
