#pragma once
#include <algorithm>
#include <array>
#include <cstdint>
#include <string>
#include <string_view>

class Random;

namespace Quelt::HeadsetHub {

// How a headset's screen is to be encoded. Values that the mirroring server wouldn't take are brought to the nearest.
struct StreamSettings {
  int BitrateMbps, Fps;  // 1 to 10; 15, 30 or 60
  int MaxSize;           // of the longer side, in pixels; 0: as it is
  int KeyFrameSeconds;   // between pictures that need no other
  constexpr StreamSettings(int bitrateMbps, int fps, int maxSize, int keyFrameSeconds)
      : BitrateMbps(std::clamp(bitrateMbps, 1, 10)),
        Fps(fps >= 60  ? 60
            : fps > 15 ? 30
                       : 15),
        MaxSize(maxSize < 1 ? 0 : std::clamp(maxSize, 256, 4096) / 8 * 8),
        KeyFrameSeconds(std::clamp(keyFrameSeconds, 1, 10)) {}
  bool operator==(const StreamSettings&) const = default;

  static const StreamSettings Native, Default, Optimized, GridTile;
  static const std::array<StreamSettings, 3> WifiBig, WifiTile;  // from the richest to the leanest
};

inline constexpr StreamSettings StreamSettings::Native{10, 60, 0, 2}, StreamSettings::Default{8, 60, 2560, 2},
    StreamSettings::Optimized{2, 30, 1024, 2}, StreamSettings::GridTile{2, 30, 640, 2};
inline constexpr std::array<StreamSettings, 3> StreamSettings::WifiBig{
    {{6, 60, 1440, 1}, {4, 30, 1280, 1}, {2, 30, 1024, 1}}},
    StreamSettings::WifiTile{{{2, 30, 1024, 1}, {1, 30, 720, 1}, {1, 15, 640, 1}}};

// A part of the headset's picture, in pixels.
struct CropRect {
  int Width = 0, Height = 0, X = 0, Y = 0;
  bool IsEmpty() const { return Width < 1 || Height < 1; }
  CropRect Scaled(double scaleX, double scaleY, int maxWidth, int maxHeight) const;
  // The part to show when the headset's lenses are unknown: the middle of the left half.
  static CropRect LeftEyeCentre(int displayWidth, int displayHeight);
  bool operator==(const CropRect&) const = default;
};

// The command that starts the mirroring server on a headset, and the headers of the packets that it sends.
class ScrcpyProtocol {
 public:
  static constexpr std::string_view ServerVersion = "5.0.1";
  static constexpr std::string_view ServerSha256 = "a08f78797bf5a995bb6ab19bcdb0ba4c71ca0f8df06f6e483b7478de0ba04d7d";
  static constexpr std::string_view DevicePath = "/data/local/tmp/quelt-scrcpy.jar";
  static constexpr uint32_t CodecH264 = 0x68323634;
  static constexpr size_t DeviceNameLength = 64, HeaderLength = 12, MaxPacketLength = 8'388'608;

  enum class PacketKind { Session, Config, Frame };
  struct Header {
    PacketKind Kind = PacketKind::Session;
    bool KeyFrame = false;
    int64_t Pts = 0;  // microseconds
    int Length = 0;   // of what follows
    int Width = 0, Height = 0;
    bool operator==(const Header&) const = default;
  };

  static std::string NewScid(Random& random);
  static bool IsValidScid(std::string_view text);
  static std::string SocketName(std::string_view scid);
  static std::string ServerCommand(std::string_view scid, const StreamSettings& settings, const CropRect& crop,
                                   int displayId);
  static bool TryParseHeader(std::string_view bytes, Header& header);
};

}  // namespace Quelt::HeadsetHub
