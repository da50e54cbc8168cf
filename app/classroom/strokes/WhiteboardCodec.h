#pragma once
#include <span>

#include "app/classroom/strokes/WhiteboardStroke.h"

namespace Quelt::Whiteboard {

// What a piece of a line that is being drawn says about the whole.
struct WhiteboardLiveHeader {
  int32_t Id = 0, Group = 0;
  Ink Color;
  uint16_t Width = 0;
  bool Erase = false;
  int32_t First = 0;  // which of the stroke's points comes first in the piece
};

enum class WhiteboardOp : uint8_t { None, Live, Undo, Clear, Cancel };

// Strokes and what happens to them as bytes, the lowest first. Scenes are saved with strokes in this form.
class WhiteboardCodec {
 public:
  using Bytes = std::vector<uint8_t>;
  using View = std::span<const uint8_t>;
  static constexpr uint8_t Version = 1;
  static constexpr size_t StrokeHeader = 18, LiveHeader = 24, MaxPointsAccepted = 960;

  static Bytes EncodeStroke(const WhiteboardStroke& stroke);
  static Own<WhiteboardStroke> DecodeStroke(View data, int32_t author);  // none if it makes no sense

  static Bytes EncodeLive(int32_t board, const WhiteboardStroke& stroke, int first, int count);
  static bool DecodeLive(View data, WhiteboardLiveHeader& header, std::vector<uint32_t>& points);

  static Bytes EncodeUndo(int32_t board, int32_t author, int32_t group);
  static Bytes EncodeClear(int32_t board);
  static Bytes EncodeCancel(int32_t board, int32_t id);
  static bool DecodeUndo(View data, int32_t& author, int32_t& group);
  static bool DecodeCancel(View data, int32_t& id);
  static WhiteboardOp Peek(View data, int32_t& board);  // what it is, and on which board

  static size_t PutInt(Bytes& data, size_t at, int32_t value);
  static size_t PutShort(Bytes& data, size_t at, uint16_t value);
  static size_t PutColour(Bytes& data, size_t at, Ink colour);
  static int32_t GetInt(View data, size_t& at);
  static uint16_t GetShort(View data, size_t& at);
  static Ink GetColour(View data, size_t& at);
};

}  // namespace Quelt::Whiteboard
