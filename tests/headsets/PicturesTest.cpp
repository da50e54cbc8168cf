/*
 * Follows pictures from encoded units to finished film files, and checks the commands and headers
 * of the mirroring server. Small painted frames go through `VideoEncoder`; `H264Nal` finds the
 * units in its output, `Mp4Writer` and `FilmRecorder` write them, and `FilmRead` opens the files
 * with FFmpeg, so that an independent reader judges them. The protocol tests at the end work on
 * text and bytes alone.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <sstream>

#include "base/Random.h"
#include "base/data/Files.h"
#include "headsets/ArgumentError.h"
#include "headsets/pictures/FilmRecorder.h"
#include "headsets/pictures/ScrcpyProtocol.h"
#include "headsets/pictures/VideoDecoder.h"
#include "headsets/pictures/VideoEncoder.h"

extern "C" {
#include <libavformat/avformat.h>
}

using namespace Quelt::HeadsetHub;
using namespace std::string_literals;

namespace {

// Grey, with a red upper left quarter.
std::string RedCorner(int width, int height) {
  std::string nv12(static_cast<size_t>(width * height * 3 / 2), static_cast<char>(128));
  // Fills the left half of `rows` rows, each `step` bytes long, repeating `bytes` from the start
  // of every row.
  const auto paint = [&](size_t from, int rows, int step, std::string_view bytes) {
    for (int row = 0; row < rows; ++row) {
      for (int column = 0; column < step / 2; ++column) {
        nv12[from + static_cast<size_t>(row * step + column)] = bytes[static_cast<size_t>(column) % bytes.size()];
      }
    }
  };
  paint(0, height / 2, width, "\x3f");  // BT.709's red
  // The colour plane begins after all the brightness and has half as many rows, so a quarter of
  // the height is its upper half. Its two bytes alternate, one for each colour difference.
  paint(static_cast<size_t>(width * height), height / 4, width, "\x66\xf0");
  return nv12;
}

struct FilmRead {
  int width = 0, height = 0;
  std::vector<int64_t> times;
  // If the film can't be opened, sizes stay 0 and `times` stays empty, so the comparisons in the
  // tests fail by themselves.
  explicit FilmRead(const std::string& path) {
    AVFormatContext* film = nullptr;
    if (avformat_open_input(&film, path.c_str(), nullptr, nullptr) != 0) return;
    avformat_find_stream_info(film, nullptr);
    width = film->streams[0]->codecpar->width;
    height = film->streams[0]->codecpar->height;
    AVPacket* packet = av_packet_alloc();
    while (av_read_frame(film, packet) == 0) {
      times.push_back(packet->pts);
      av_packet_unref(packet);
    }
    av_packet_free(&packet);
    avformat_close_input(&film);
  }
};

}  // namespace

TEST(H264NalTest, FindsUnits) {
  const std::string unit = "\0\0\0\1\x67\1\2\3\0\0\1\x68\4\0\0\0\1\x65\5\6\0\0"s;
  std::vector<H264Nal::Unit> units;
  H264Nal::Split(unit, units);
  // Offset, length and type of each unit. The first starts after four bytes of start code, and its
  // type is the low five bits of 0x67, which is 7. The zeros at the end belong to no unit.
  EXPECT_EQ(units, (std::vector<H264Nal::Unit>{{4, 4, 7}, {11, 2, 8}, {17, 3, 5}}));
  std::string target(40, '?'), sequenceSet, pictureSet;
  // Four bytes of length and three of picture make 7: the parameter sets are left out, since an
  // MP4 keeps them in its header.
  EXPECT_EQ(H264Nal::ToAvcc(unit, units, target), 7);
  EXPECT_EQ(target.substr(0, 8), "\0\0\0\3\x65\5\6?"s);
  // One byte too few gives -1 instead of a cut picture.
  EXPECT_EQ(H264Nal::ToAvcc(unit, units, std::span(target).first(6)), -1);
  EXPECT_TRUE(H264Nal::TryGetParameterSets(unit, units, sequenceSet, pictureSet));
  EXPECT_EQ(sequenceSet + pictureSet, "\x67\1\2\3\x68\4");
  H264Nal::Split("no code"s, units);
  EXPECT_TRUE(units.empty());
  H264Nal::Split("\0\0\1\0\0\0\0"s, units);
  EXPECT_TRUE(units.empty());
}

TEST(Mp4WriterTest, TimesPicturesByThoseAfterThem) {
  const std::string folder = Files::Temporary() + "/hub-times", path = folder + "/film.mp4";
  std::filesystem::create_directories(folder);
  const std::string key = "\0\0\1\x65\1\2"s, plain = "\0\0\1\x41\1\2"s;
  VideoEncoder encoder(64, 64, 30);
  std::string first;
  // Encoded only to get real parameter sets, without which FFmpeg couldn't read the film.
  encoder.Encode(RedCorner(64, 64), 0, true, [&](std::string_view unit, int64_t, bool) { first = unit; });
  std::vector<H264Nal::Unit> units;
  H264Nal::Split(first, units);
  std::string sequenceSet, pictureSet;
  ASSERT_TRUE(H264Nal::TryGetParameterSets(first, units, sequenceSet, pictureSet));
  std::ofstream file(path, std::ios::binary);
  Mp4Writer film(file, 64, 64, sequenceSet, pictureSet);
  // A film can't begin with pictures that build on an earlier one, so these are dropped and not
  // counted.
  film.WriteFrame(plain, 1, false);
  film.WriteFrame(plain, 2, false);
  EXPECT_EQ(film.FramesWritten(), 0) << "none before the first key frame";
  // The film's time starts at this first key frame: 1000 becomes 0 and 41'000 becomes 40'000.
  film.WriteFrame(key, 1000, true);
  film.WriteFrame(plain, 41'000, false);
  film.WriteFrame(first, 9'041'000, true);  // nine seconds later: too long for one picture
  film.Dispose();
  // A second call has to do nothing.
  film.Dispose();
  file.close();
  EXPECT_EQ(film.FramesWritten(), 3);
  EXPECT_THROW(film.WriteFrame(key, 0, true), std::logic_error);
  EXPECT_EQ(FilmRead(path).times, (std::vector<int64_t>{0, 40'000, 9'040'000}));
  const std::string bytes = *Files::Read(path);
  std::vector<int> durations;
  // Looks at the durations in the file itself. Sixteen bytes after the name of each run comes its
  // first duration, of which the lower three bytes are read; they hold up to 16'777'215, so a gap
  // of nine seconds would show.
  for (size_t at = 0; (at = bytes.find("trun", at)) != std::string::npos;) {
    at += 16;
    durations.push_back(static_cast<uint8_t>(bytes[at + 1]) << 16 | static_cast<uint8_t>(bytes[at + 2]) << 8 |
                        static_cast<uint8_t>(bytes[at + 3]));
  }
  // A picture lasts until the next one, here 40'000. The second would last nine seconds and the
  // third has none after it, so both take 40'000 as well.
  EXPECT_EQ(durations, (std::vector<int>{40'000, 40'000, 40'000}));
  std::ostringstream none;
  EXPECT_THROW(Mp4Writer(none, 16385, 64, sequenceSet, pictureSet), ArgumentError);
  EXPECT_THROW(Mp4Writer(none, 64, 0, sequenceSet, pictureSet), ArgumentError);
  EXPECT_THROW(Mp4Writer(none, 64, 64, "123", pictureSet), ArgumentError);
  Files::Remove(folder);
}

TEST(FilmRecorderTest, KeepsColoursAndBeginsAnotherFileForAnotherSize) {
  const std::string folder = Files::Temporary() + "/hub-films";
  std::filesystem::create_directories(folder);
  FilmRecorder film(folder + "/class.mp4");
  VideoDecoder decoder;
  VideoPicture seen;
  // The new height arrives without any notice to the recorder or the decoder, and the times begin
  // again at 0.
  for (int height : {64, 96}) {
    VideoEncoder encoder(128, height, 30);
    for (int i = 0; i < 4; ++i) {
      encoder.Encode(RedCorner(128, height), i * 40'000, false, [&](std::string_view unit, int64_t time, bool key) {
        film.Take(unit, time, key);
        EXPECT_TRUE(decoder.Decode(unit, time, seen)) << "no picture may be held back";
      });
    }
    // Points at a pixel's red byte, with green after it.
    const auto at = [&](int x, int y) { return &seen.rgba[static_cast<size_t>(y * seen.width + x) * 4]; };
    EXPECT_GT(at(20, 10)[0], 240);
    EXPECT_LT(at(20, 10)[1], 15);
    // Two places outside the red quarter have to stay grey, with red and green nearly equal.
    for (auto [x, y] : {std::pair(100, 10), {20, height - 10}}) EXPECT_NEAR(at(x, y)[0], at(x, y)[1], 4);
  }
  film.End();
  ASSERT_EQ(film.files(), (std::vector<std::string>{folder + "/class.mp4", folder + "/class-2.mp4"}));
  EXPECT_EQ(FilmRead(film.files()[0]).height, 64);
  const FilmRead second(film.files()[1]);
  EXPECT_EQ(second.height, 96);
  EXPECT_EQ(second.times.size(), 4u);
  Files::Remove(folder);
}

TEST(ScrcpyProtocolTest, StartsTheServer) {
  const std::string command = ScrcpyProtocol::ServerCommand("0a1b2c3d", StreamSettings::Default, {}, 0);
  EXPECT_EQ(command,
            "CLASSPATH=/data/local/tmp/quelt-scrcpy.jar app_process / com.genymobile.scrcpy.Server 5.0.1 scid=0a1b2c3d "
            "log_level=warn tunnel_forward=true audio=false control=false cleanup=false video_codec=h264 "
            "video_codec_options=i-frame-interval:int=2 video_bit_rate=8000000 max_fps=60 display_id=0 max_size=2560");
  // With `Native` no size limit is written, so the crop follows the display directly, as width,
  // height, left and top.
  EXPECT_TRUE(ScrcpyProtocol::ServerCommand("0a1b2c3d", StreamSettings::Native, {1600, 992, 232, 608}, 7)
                  .ends_with(" display_id=7 crop=1600:992:232:608"));
  EXPECT_THROW(ScrcpyProtocol::ServerCommand("0A1B2C3D", StreamSettings::Native, {}, 0), ArgumentError);
  EXPECT_THROW(ScrcpyProtocol::ServerCommand("0a1b2c3d", StreamSettings::Native, {}, 1001), ArgumentError);
  Random random(1);
  EXPECT_TRUE(ScrcpyProtocol::IsValidScid(ScrcpyProtocol::NewScid(random)));
  // Numbers out of range are moved, not refused: 0 counts as 1 here, and 5000 as 4096.
  EXPECT_EQ(StreamSettings(0, 16, 5000, 0), StreamSettings(1, 30, 4096, 1));
  // Sizes go down to a multiple of 8, 37 * 8 = 296, but not below 256.
  EXPECT_EQ(StreamSettings(1, 1, 300, 1).MaxSize, 296);
  EXPECT_EQ(StreamSettings(1, 1, 100, 1).MaxSize, 256);
}

TEST(ScrcpyProtocolTest, ReadsHeaders) {
  using Kind = ScrcpyProtocol::PacketKind;
  struct Case {
    std::string bytes;
    std::optional<ScrcpyProtocol::Header> header;
  };
  // Pairs of neighbours mark the limits: a width of 16384 passes and 16385 doesn't, and a length
  // of 8'388'608 passes where one more is refused. The last entry is a byte short of the twelve a
  // header has.
  for (const Case& one : {Case{"\x80\0\0\0\0\0\x40\0\0\0\0\1"s, {{.Kind = Kind::Session, .Width = 16384, .Height = 1}}},
                          {"\x80\0\0\0\0\0\x40\1\0\0\0\1"s, std::nullopt},
                          {"\x80\0\0\0\0\0\0\0\0\0\0\1"s, std::nullopt},
                          {"\x60\0\0\0\0\0\0\1\0\0\0\2"s, {{Kind::Config, true, 1, 2}}},
                          {"\x20\0\0\0\0\0\1\0\0\x80\0\0"s, {{Kind::Frame, true, 256, 8'388'608}}},
                          {"\0\0\0\0\0\0\0\0\0\x80\0\1"s, std::nullopt},
                          {"\0\0\0\0\0\0\0\0\0\0\0\0"s, std::nullopt},
                          {"\0\0\0\0\0\0\0\0\0\0\1"s, std::nullopt}}) {
    ScrcpyProtocol::Header header;
    EXPECT_EQ(ScrcpyProtocol::TryParseHeader(one.bytes, header), one.header.has_value());
    // After a refusal the header holds its defaults, with nothing half read.
    EXPECT_EQ(header, one.header.value_or(ScrcpyProtocol::Header{}));
  }
}
