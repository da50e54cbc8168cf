/*
 * Chooses which part of a headset's picture to mirror, builds the shell command that starts the
 * mirroring server for it, and reads the twelve-byte headers of what the server sends back. A scid
 * ties one run together: NewScid makes it, ServerCommand hands it to the server, and SocketName
 * derives from it the socket to connect to. Nothing is kept here between calls.
 */
#include "headsets/pictures/ScrcpyProtocol.h"

#include <algorithm>

#include "base/Numbers.h"
#include "base/Random.h"
#include "base/Text.h"
#include "headsets/ArgumentError.h"
#include "headsets/BigEndian.h"

namespace Quelt::HeadsetHub {

namespace {

constexpr int LargestFrame = 16384;

// Rounds down to a multiple of the step: Down(1003, 8) is 1000.
int Down(int value, int step) { return value / step * step; }

}  // namespace

// The size is also limited to what is left beyond the corner, so that the part doesn't reach over
// the edge. With X 100, Width 500, a scale of 0.5 and a maxWidth of 290, x is 50; the width would
// be 248, but only 240 are left. A corner beyond the edge gives a size below 1, which IsEmpty
// reports.
CropRect CropRect::Scaled(double scaleX, double scaleY, int maxWidth, int maxHeight) const {
  const int x = Numbers::RoundToInt(X * scaleX), y = Numbers::RoundToInt(Y * scaleY);
  return {std::min(Down(Numbers::RoundToInt(Width * scaleX), 8), Down(maxWidth - x, 8)),
          std::min(Down(Numbers::RoundToInt(Height * scaleY), 8), Down(maxHeight - y, 8)), x, y};
}

// Takes 78 % of the half's width, at 16 to 10, in multiples of 16. A display of 4128 by 2208 gives
// 1600 by 992 at 232, 608. One that is higher than wide gives an empty part, and ServerCommand
// then asks for no crop.
CropRect CropRect::LeftEyeCentre(int displayWidth, int displayHeight) {
  if (displayWidth < displayHeight || displayWidth < 1 || displayHeight < 1) return {};
  const int half = displayWidth / 2;
  int width = Down(static_cast<int>(half * 0.78), 16);
  int height = Down(static_cast<int>(width * 10 * 0.0625), 16);
  if (height > displayHeight) {
    height = Down(displayHeight, 16);
    width = Down(static_cast<int>(height * 1.6), 16);
  }
  return {width, height, std::max((half - width) / 2, 0), std::max((displayHeight - height) / 2, 0)};
}

std::string ScrcpyProtocol::NewScid(Random& random) {
  // Without its top bit the number isn't negative as a signed one of 32 bits. Four bytes make the
  // eight digits that IsValidScid asks for.
  return Text::Hex(BigEndian::Write(random.Next() & 0x7FFFFFFF, 4));
}

bool ScrcpyProtocol::IsValidScid(std::string_view text) {
  return text.size() == 8 && text.find_first_not_of("0123456789abcdef") == std::string_view::npos;
}

std::string ScrcpyProtocol::SocketName(std::string_view scid) {
  return std::string("localabstract:scrcpy_").append(scid);
}

std::string ScrcpyProtocol::ServerCommand(std::string_view scid, const StreamSettings& settings, const CropRect& crop,
                                          int displayId) {
  // The scid is the one text from the caller that goes into the shell line; the rest are numbers
  // and constants. So it has to be eight hex digits, or this throws.
  if (!IsValidScid(scid)) throw ArgumentError("Invalid scid", "scid");
  if (displayId < 0 || displayId > 1000) throw ArgumentError("Displays are 0 to 1000", "displayId");
  const auto number = [](int value) { return std::to_string(value); };
  std::string command = "CLASSPATH=" + std::string(DevicePath) + " app_process / com.genymobile.scrcpy.Server " +
                        std::string(ServerVersion) + " scid=" + std::string(scid) +
                        " log_level=warn tunnel_forward=true audio=false control=false cleanup=false"
                        " video_codec=h264 video_codec_options=i-frame-interval:int=" +
                        number(settings.KeyFrameSeconds) +
                        " video_bit_rate=" + number(settings.BitrateMbps * 1'000'000) +
                        " max_fps=" + number(settings.Fps) + " display_id=" + number(displayId);
  if (settings.MaxSize > 0) command += " max_size=" + number(settings.MaxSize);
  if (!crop.IsEmpty()) {
    command += " crop=" + number(crop.Width) + ":" + number(crop.Height) + ":" + number(crop.X) + ":" + number(crop.Y);
  }
  return command;
}

bool ScrcpyProtocol::TryParseHeader(std::string_view bytes, Header& header) {
  // Cleared first, so that after false the header holds its defaults. Its kind is then Session as
  // well, so the result has to be checked before the kind.
  header = {};
  if (bytes.size() < HeaderLength) return false;
  const uint64_t first = BigEndian::Read(bytes.substr(0, 8)), last = BigEndian::Read(bytes.substr(8, 4));
  // The top bit marks a session packet: the width is in the low half of the first eight bytes, the
  // height in the last four, and Kind keeps its default.
  if (first >> 63) {
    const uint64_t width = first & 0xFFFFFFFF;
    if (width < 1 || width > LargestFrame || last < 1 || last > LargestFrame) return false;
    header.Width = static_cast<int>(width);
    header.Height = static_cast<int>(last);
    return true;
  }
  if (last < 1 || last > MaxPacketLength) return false;
  // Bit 62 marks parameters, bit 61 a key frame, and the 61 bits below are the time. First bytes
  // of 0x2000000000000064 with a last number of 5000 are a key frame at 100 microseconds, followed
  // by 5000 bytes.
  header.Kind = first >> 62 & 1 ? PacketKind::Config : PacketKind::Frame;
  header.KeyFrame = first >> 61 & 1;
  header.Pts = static_cast<int64_t>(first & ((uint64_t{1} << 61) - 1));
  header.Length = static_cast<int>(last);
  return true;
}

}  // namespace Quelt::HeadsetHub
