/*
 * Turns whiteboard strokes and messages about a board into bytes and back, low byte first. A
 * stroke by itself begins with a version, a message with its op and board, so Peek can sort
 * messages before the matching decoder reads the rest. The Put functions return the next position
 * and the Get functions advance the one they are given, so fields must be read in the order they
 * were written. Neither checks bounds: encoders size their bytes beforehand, and decoders compare
 * lengths first.
 */
#include "app/classroom/strokes/WhiteboardCodec.h"

namespace Quelt::Whiteboard {

namespace {

// The op takes 1 byte and the board 4, which is all a clear needs. A cancel adds one number, 5 + 4
// = 9, and an undo two, 5 + 8 = 13.
constexpr size_t UndoSize = 13, ClearSize = 5, CancelSize = 9;

bool Is(WhiteboardCodec::View data, WhiteboardOp op, size_t size) {
  // The size is a minimum: longer data passes, and what follows is left unread.
  return data.size() >= size && data[0] == static_cast<uint8_t>(op);
}

WhiteboardCodec::Bytes Begin(WhiteboardOp op, int32_t board, size_t size) {
  WhiteboardCodec::Bytes data(size);
  data[0] = static_cast<uint8_t>(op);
  WhiteboardCodec::PutInt(data, 1, board);
  return data;
}

size_t PutPen(WhiteboardCodec::Bytes& data, size_t at, const WhiteboardStroke& stroke) {
  // A pen takes 4 + 4 + 4 + 2 + 1 = 15 bytes. After the version and before the 2 bytes of the
  // count, that puts the first point of a stroke at byte 18. GetPen has to keep the same order.
  at = WhiteboardCodec::PutInt(data, at, stroke.Id);
  at = WhiteboardCodec::PutInt(data, at, stroke.Group);
  at = WhiteboardCodec::PutColour(data, at, stroke.Color);
  at = WhiteboardCodec::PutShort(data, at, stroke.Width);
  data[at] = stroke.Erase;
  return at + 1;
}

template <class T>  // a stroke, or the header of a piece
void GetPen(WhiteboardCodec::View data, size_t& at, T& into) {
  into.Id = WhiteboardCodec::GetInt(data, at);
  into.Group = WhiteboardCodec::GetInt(data, at);
  into.Color = WhiteboardCodec::GetColour(data, at);
  into.Width = WhiteboardCodec::GetShort(data, at);
  // Only the lowest bit counts.
  into.Erase = data[at++] & 1;
}

void PutPoints(WhiteboardCodec::Bytes& data, size_t at, std::span<const uint32_t> points) {
  at = WhiteboardCodec::PutShort(data, at, static_cast<uint16_t>(points.size()));
  for (uint32_t point : points) at = WhiteboardCodec::PutInt(data, at, static_cast<int32_t>(point));
}

bool GetPoints(WhiteboardCodec::View data, size_t at, std::vector<uint32_t>& points) {
  const size_t count = WhiteboardCodec::GetShort(data, at);
  // The count comes from the data, so it is held against the limit and the bytes really there
  // before any memory is reserved. Three points need 12 bytes after the count.
  if (count > WhiteboardCodec::MaxPointsAccepted || data.size() < at + 4 * count) return false;
  points.reserve(count);
  for (size_t i = 0; i < count; ++i) points.push_back(static_cast<uint32_t>(WhiteboardCodec::GetInt(data, at)));
  return true;
}

}  // namespace

WhiteboardCodec::Bytes WhiteboardCodec::EncodeStroke(const WhiteboardStroke& stroke) {
  // Points past the limit are cut off at the end, since the decoder would refuse the whole stroke
  // for them.
  const size_t count = std::min(stroke.Points.size(), MaxPointsAccepted);
  Bytes data(StrokeHeader + 4 * count);
  data[0] = Version;
  PutPoints(data, PutPen(data, 1, stroke), std::span(stroke.Points).first(count));
  return data;
}

Own<WhiteboardStroke> WhiteboardCodec::DecodeStroke(View data, int32_t author) {
  if (data.size() < StrokeHeader || data[0] != Version) return nullptr;
  auto stroke = Make<WhiteboardStroke>();
  // The bytes don't say who drew it; the caller has to know.
  stroke->Author = author;
  size_t at = 1;
  GetPen(data, at, *stroke);
  // An id of 0 is refused, like points that are too many or cut short.
  if (!stroke->Id || !GetPoints(data, at, stroke->Points)) return nullptr;
  return stroke;
}

WhiteboardCodec::Bytes WhiteboardCodec::EncodeLive(int32_t board, const WhiteboardStroke& stroke, int first,
                                                   int count) {
  // Of 10 points, first 8 and count 5 leave 2 to send. A first of 12 gives -2, which is raised to
  // 0, and the piece goes out with its pen but no points.
  const int left = static_cast<int>(stroke.Points.size()) - first;
  const auto sent = static_cast<size_t>(std::clamp(std::min(count, left), 0, static_cast<int>(MaxPointsAccepted)));
  Bytes data = Begin(WhiteboardOp::Live, board, LiveHeader + 4 * sent);
  // The place sent counts from the stroke's offset: first 8 with offset 100 gives 108. It is held
  // within 16 bits, so beyond 65535 it stays there instead of starting again at 0.
  const size_t at = PutShort(data, PutPen(data, 5, stroke),
                             static_cast<uint16_t>(std::clamp(first + stroke.Offset, 0, int{UINT16_MAX})));
  const std::span<const uint32_t> all(stroke.Points);
  // With nothing to send, first may lie past the end, where subspan must not begin.
  PutPoints(data, at, sent ? all.subspan(static_cast<size_t>(first), sent) : all.first(0));
  return data;
}

bool WhiteboardCodec::DecodeLive(View data, WhiteboardLiveHeader& header, std::vector<uint32_t>& points) {
  header = {};
  points.clear();
  if (!Is(data, WhiteboardOp::Live, LiveHeader)) return false;
  size_t at = 5;
  // Read into a copy, so that the caller's header stays empty if the piece turns out to be
  // unusable.
  WhiteboardLiveHeader read;
  GetPen(data, at, read);
  read.First = GetShort(data, at);
  if (!read.Id || !GetPoints(data, at, points)) return false;
  header = read;
  return true;
}

WhiteboardCodec::Bytes WhiteboardCodec::EncodeUndo(int32_t board, int32_t author, int32_t group) {
  Bytes data = Begin(WhiteboardOp::Undo, board, UndoSize);
  // The inner call runs first: it writes the author at 5 and returns 9, where the group goes.
  PutInt(data, PutInt(data, 5, author), group);
  return data;
}

WhiteboardCodec::Bytes WhiteboardCodec::EncodeClear(int32_t board) {
  return Begin(WhiteboardOp::Clear, board, ClearSize);
}

WhiteboardCodec::Bytes WhiteboardCodec::EncodeCancel(int32_t board, int32_t id) {
  Bytes data = Begin(WhiteboardOp::Cancel, board, CancelSize);
  PutInt(data, 5, id);
  return data;
}

bool WhiteboardCodec::DecodeUndo(View data, int32_t& author, int32_t& group) {
  // Cleared first, so a failed read leaves zeros and not the values of an earlier message.
  author = group = 0;
  if (!Is(data, WhiteboardOp::Undo, UndoSize)) return false;
  size_t at = 5;
  author = GetInt(data, at);
  group = GetInt(data, at);
  return true;
}

bool WhiteboardCodec::DecodeCancel(View data, int32_t& id) {
  id = 0;
  if (!Is(data, WhiteboardOp::Cancel, CancelSize)) return false;
  size_t at = 5;
  id = GetInt(data, at);
  return true;
}

WhiteboardOp WhiteboardCodec::Peek(View data, int32_t& board) {
  board = 0;
  // A clear is the shortest message, so its size is enough for op and board; the decoders check
  // the rest. Cancel is taken as the highest op, and a higher one would be turned away here.
  if (data.size() < ClearSize || data[0] < 1 || data[0] > static_cast<uint8_t>(WhiteboardOp::Cancel))
    return WhiteboardOp::None;
  size_t at = 1;
  board = GetInt(data, at);
  return static_cast<WhiteboardOp>(data[0]);
}

size_t WhiteboardCodec::PutInt(Bytes& data, size_t at, int32_t value) {
  // 258 becomes 2, 1, 0, 0. Going through unsigned keeps the bits of negative numbers: -1 becomes
  // four times 255.
  for (int shift = 0; shift < 32; shift += 8) data[at++] = static_cast<uint8_t>(static_cast<uint32_t>(value) >> shift);
  return at;
}

size_t WhiteboardCodec::PutShort(Bytes& data, size_t at, uint16_t value) {
  data[at] = static_cast<uint8_t>(value);
  data[at + 1] = static_cast<uint8_t>(value >> 8);
  return at + 2;
}

size_t WhiteboardCodec::PutColour(Bytes& data, size_t at, Ink colour) {
  for (uint8_t part : {colour.r, colour.g, colour.b, colour.a}) data[at++] = part;
  return at;
}

int32_t WhiteboardCodec::GetInt(View data, size_t& at) {
  uint32_t value = 0;
  // Widened before the shift, so that a last byte of 128 or more reaches the top bit without
  // passing through a signed int.
  for (int shift = 0; shift < 32; shift += 8) value |= static_cast<uint32_t>(data[at++]) << shift;
  return static_cast<int32_t>(value);
}

uint16_t WhiteboardCodec::GetShort(View data, size_t& at) {
  at += 2;
  return static_cast<uint16_t>(data[at - 2] | data[at - 1] << 8);
}

Ink WhiteboardCodec::GetColour(View data, size_t& at) {
  at += 4;
  return {data[at - 4], data[at - 3], data[at - 2], data[at - 1]};
}

}  // namespace Quelt::Whiteboard
