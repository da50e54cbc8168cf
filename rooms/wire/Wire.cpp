/*
 * Turns values into bytes and back. A value is a type byte and then its contents; lists and tables
 * carry a count and nest by calling Put, Get or SkipOne again. Reading has two paths over the same
 * bytes: Get builds the value, Skip only measures and checks it. Both end in Raw, which fails when
 * too little is left, and after a failure there is nothing left to read, so loops stop soon and
 * callers need to ask `ok` just once.
 */
#include "rooms/wire/Wire.h"

#include "base/Text.h"
namespace {
// These numbers are the bytes that are sent and stored, so a new type belongs at the end. A bool
// has no contents: its type says it all.
enum Type : uint8_t {
  Null,
  False,
  True,
  ByteType,
  IntType,
  FloatType,
  DoubleType,
  TextType,
  BytesType,
  IntsType,
  FloatsType,
  ListType,
  TableType,
  VectorType,
  RotationType
};

// A place or a turn that is none would spoil whatever is moved by it for good: it reads as nothing. The service, which
// only passes over it, refuses a place that can't be.
bool IsSomewhere(float x, float y, float z) {
  constexpr float Farthest = 1e6f;  // metres
  // NaN fails each of these comparisons, so it is refused too.
  return std::abs(x) <= Farthest && std::abs(y) <= Farthest && std::abs(z) <= Farthest;
}
// Leaves room for rounding: squares between 0.9 and 1.1 pass. Four zeros don't, and neither does
// NaN.
bool IsTurn(float lengthSquared) { return std::abs(lengthSquared - 1) < 0.1f; }

struct Putter {
  WireWriter& to;
  void operator()(std::monostate) { to.Byte(Null); }
  void operator()(bool value) { to.Byte(value ? True : False); }
  void operator()(uint8_t value) { to.Byte(ByteType).Byte(value); }
  // Int puts the sign into the lowest bit so that small negative numbers stay short: -1 goes out
  // as 1, and 1 as 2.
  void operator()(int32_t value) { to.Byte(IntType).Int(value); }
  void operator()(float value) { to.Byte(FloatType).Fixed(value); }
  void operator()(double value) { to.Byte(DoubleType).Fixed(value); }
  void operator()(const std::string& value) { to.Byte(TextType).Text(value); }
  void operator()(const Bytes& value) {
    to.Byte(BytesType).Text({reinterpret_cast<const char*>(value.data()), value.size()});
  }
  void operator()(const Ints& value) {
    to.Byte(IntsType).Count(value.size());
    for (int32_t one : value) to.Int(one);
  }
  // The count is in floats, not bytes. They go out as they lie in memory, so both sides need the
  // same byte order.
  void operator()(const Floats& value) {
    to.Byte(FloatsType).Count(value.size());
    to.Raw({reinterpret_cast<const char*>(value.data()), value.size() * sizeof(float)});
  }
  void operator()(const RoomList& value) { to.Byte(ListType).Put(value); }
  void operator()(const RoomTable& value) { to.Byte(TableType).Put(value); }
  void operator()(Vector3 v) { to.Byte(VectorType).Fixed(v.x).Fixed(v.y).Fixed(v.z); }
  void operator()(Quaternion q) { to.Byte(RotationType).Fixed(q.x).Fixed(q.y).Fixed(q.z).Fixed(q.w); }
};
}  // namespace

WireWriter& WireWriter::Put(const RoomValue& value) {
  std::visit(Putter{*this}, value.any());
  return *this;
}

WireWriter& WireWriter::Put(const RoomList& list) {
  Count(list.size());
  for (const RoomValue& value : list) Put(value);
  return *this;
}

// Gives the same bytes as a RoomValue holding the list, without copying the list into one.
WireWriter& WireWriter::PutAsValue(const RoomList& list) { return Byte(ListType).Put(list); }

WireWriter& WireWriter::Put(const RoomTable& table) {
  Count(table.size());
  for (auto& [key, value] : table) {
    // A byte key is marked by a length that no text has.
    if (auto byte = key.byte()) {
      Count(0).Byte(*byte);
    } else {
      // One more than the length, so that even an empty text differs from a byte key: "" has 1,
      // "abc" has 4.
      Count(key.text()->size() + 1).Raw(*key.text());
    }
    Put(value);
  }
  return *this;
}

// The text comes back even if it isn't valid; only `ok` tells.
std::string_view WireReader::Checked(std::string_view text) {
  if (!Text::IsValid(text)) Fail();
  return text;
}

// Seven bits a byte, the lowest first; a byte from 128 on says that more follow. 300 comes as 172,
// 2: 44 + 2 * 128. At the end of the input Byte gives 0, which ends the loop.
uint64_t WireReader::Count() {
  uint64_t value = 0;
  for (int shift = 0; shift < 64; shift += 7) {
    uint8_t byte = Byte();
    value |= static_cast<uint64_t>(byte & 127) << shift;
    if (byte < 128) return value;
  }
  // Ten bytes cover 64 bits, and the tenth still asked for more.
  Fail();
  return 0;
}

uint32_t WireReader::Small() {
  uint64_t value = Count();
  if (value <= UINT32_MAX) return static_cast<uint32_t>(value);
  Fail();
  return 0;
}

size_t WireReader::Enter() {
  uint64_t count = Count();
  // The sum runs over the whole message and never goes down, so many small lists can't get round
  // the limit. The min keeps a huge count from overflowing it, yet still puts it over.
  values_ += std::min<uint64_t>(count, Wire::MaxValues + 1);
  // Every entry takes a byte at least: a longer list than what follows is a lie.
  if (depth_ < Wire::MaxDepth && count <= rest_.size() && values_ <= Wire::MaxValues) return count;
  Fail();
  return 0;
}

RoomKey WireReader::GetKey() {
  uint64_t size = Count();
  if (size == 0) return Byte();
  return Checked(Raw(size - 1));
}

RoomList WireReader::GetList() {
  size_t count = Enter();
  ++depth_;
  RoomList list;
  list.reserve(count);
  for (size_t i = 0; i < count && ok_; ++i) list.push_back(Get());
  --depth_;
  return list;
}

RoomTable WireReader::GetTable() {
  size_t count = Enter();
  ++depth_;
  RoomTable table;
  table.entries_.reserve(count);
  // Key and value are read in statements of their own, since the bytes must be taken in this
  // order. If a key comes twice, the later value wins at the earlier place, so the table may be
  // smaller than `count`.
  for (size_t i = 0; i < count && ok_; ++i) {
    RoomKey key = GetKey();
    RoomValue value = Get();
    if (ok_) table[key] = std::move(value);
  }
  --depth_;
  return table;
}

RoomValue WireReader::Get() {
  switch (Byte()) {
    case Null: return {};
    case False: return false;
    case True: return true;
    case ByteType: return Byte();
    case IntType: return Int();
    case FloatType: return Fixed<float>();
    case DoubleType: return Fixed<double>();
    case TextType: return Checked(Text());
    case BytesType: {
      std::string_view bytes = Text();
      return Bytes(bytes.begin(), bytes.end());
    }
    case IntsType: {
      uint64_t count = Count();
      // An int takes at least one byte, so this bounds the memory before it is asked for.
      if (count > rest_.size()) {
        Fail();
        return RoomValue();
      }
      Ints ints(count);
      for (int32_t& one : ints) one = Int();
      return ints;
    }
    case FloatsType: {
      uint64_t count = Count();
      // Dividing, because `count` times four could overflow and then pass.
      if (count > rest_.size() / sizeof(float)) {
        Fail();
        return RoomValue();
      }
      Floats floats(count);
      std::string_view bytes = Raw(count * sizeof(float));
      // With no floats both pointers may be null, which memcpy doesn't allow even for a size of 0.
      if (count) std::memcpy(floats.data(), bytes.data(), bytes.size());
      return floats;
    }
    case ListType: return GetList();
    case TableType: return GetTable();
    case VectorType: {
      // All parts are read before they are judged, so that reading goes on at the right byte even
      // if the value becomes null.
      float x = Fixed<float>(), y = Fixed<float>(), z = Fixed<float>();
      return IsSomewhere(x, y, z) ? RoomValue(Vector3{x, y, z}) : RoomValue();
    }
    case RotationType: {
      float x = Fixed<float>(), y = Fixed<float>(), z = Fixed<float>(), w = Fixed<float>();
      return IsTurn(x * x + y * y + z * z + w * w) ? RoomValue(Quaternion{x, y, z, w}) : RoomValue();
    }
    // Without knowing the type there is no telling where the value ends, so the rest can't be read
    // either.
    default: Fail(); return RoomValue();
  }
}

// The answer points into the bytes given to the reader and lives as long as they do. A value has
// at least its type byte, so an empty answer means failure.
std::string_view WireReader::Skip() {
  std::string_view from = rest_;
  SkipOne();
  return ok_ ? from.substr(0, from.size() - rest_.size()) : std::string_view();
}

// Has to take exactly as many bytes as Get for each type, or what follows is read from the wrong
// place.
void WireReader::SkipOne() {
  uint8_t type = Byte();
  switch (type) {
    case Null:
    case False:
    case True: return;
    case ByteType: Raw(1); return;
    case IntType: Small(); return;
    case FloatType: Raw(4); return;
    case DoubleType: Raw(8); return;
    case TextType: Checked(Text()); return;
    case BytesType: Text(); return;
    case IntsType: {
      uint64_t count = Count();
      if (count > rest_.size()) return Fail();
      for (uint64_t i = 0; i < count && ok_; ++i) Small();
      return;
    }
    case FloatsType: {
      uint64_t count = Count();
      if (count > rest_.size() / sizeof(float)) return Fail();
      Raw(count * sizeof(float));
      return;
    }
    case ListType:
    case TableType: {
      size_t count = Enter();
      ++depth_;
      for (size_t i = 0; i < count && ok_; ++i) {
        if (type == TableType) {
          // The same form of key as in GetKey: 0 and a byte, or the length plus one and the text.
          uint64_t size = Count();
          if (size == 0) {
            Raw(1);
          } else {
            Checked(Raw(size - 1));
          }
        }
        SkipOne();
      }
      --depth_;
      return;
    }
    case VectorType: {
      float x = Fixed<float>(), y = Fixed<float>(), z = Fixed<float>();
      if (!IsSomewhere(x, y, z)) Fail();
      return;
    }
    // Four floats, not checked here: Get makes null of those that are no turn.
    case RotationType: Raw(16); return;
    default: Fail();
  }
}
