/*
 * Builds a fragmented MP4 film and appends it to a stream, without going back to change what is
 * already written. The constructor sends the header boxes, ftyp and moov, whose sample tables stay
 * empty; after that a picture goes out as a moof box followed by its mdat. WriteFrame holds one
 * picture back in pending_ and writes the one before it, because the distance between the two
 * times is the earlier one's duration; Dispose writes the last. Box gathers bytes in memory and
 * fills in a length when a box ends, so a box may end only after its contents are in.
 */
#include "headsets/pictures/Mp4Writer.h"

#include <ostream>

#include "headsets/ArgumentError.h"

namespace Quelt::HeadsetHub {

namespace {

constexpr int LargestSide = 16384;

void Matrix(Mp4Writer::Box& box) {  // turns nothing
  for (uint32_t value : {0x10000u, 0u, 0u, 0u, 0x10000u, 0u, 0u, 0u, 0x40000000u}) box.U32(value);
}

// The avcC box repeats the profile, compatibility and level bytes, which are bytes 1 to 3 of the
// sequence set. That is why the constructor insists on at least four bytes there. The low two bits
// of 0xFF announce unit lengths of four bytes, which must agree with what WriteFrame puts into
// pending_, and those of 0xE1 a single sequence set.
void SampleEntry(Mp4Writer::Box& box, int width, int height, std::string_view sequenceSet,
                 std::string_view pictureSet) {
  const size_t entry = box.Begin("avc1");
  box.Zero(6);
  box.U16(1);
  box.Zero(16);
  box.U16(width);
  box.U16(height);
  box.U32(0x480000);  // 72 dots an inch
  box.U32(0x480000);
  box.U32(0);
  box.U16(1);
  box.Zero(32);
  box.U16(24);
  box.U16(0xFFFF);
  const size_t setup = box.Begin("avcC");
  box.U8(1);
  box.Bytes(sequenceSet.substr(1, 3));
  box.U8(0xFF);
  box.U8(0xE1);
  box.U16(static_cast<int>(sequenceSet.size()));
  box.Bytes(sequenceSet);
  box.U8(1);
  box.U16(static_cast<int>(pictureSet.size()));
  box.Bytes(pictureSet);
  box.End(setup);
  box.End(entry);
}

void SampleTable(Mp4Writer::Box& box, int width, int height, std::string_view sequenceSet,
                 std::string_view pictureSet) {
  const size_t table = box.Begin("stbl"), descriptions = box.BeginFull("stsd", 0, 0);
  box.U32(1);
  SampleEntry(box, width, height, sequenceSet, pictureSet);
  box.End(descriptions);
  for (const char* type : {"stts", "stsc", "stco", "stsz"}) {  // empty: the fragments say it
    const size_t list = box.BeginFull(type, 0, 0);
    // stsz has one field more than the other three, the common sample size, in front of its count.
    if (type == std::string_view("stsz")) box.U32(0);
    box.U32(0);
    box.End(list);
  }
  box.End(table);
}

void Media(Mp4Writer::Box& box, int width, int height, std::string_view sequenceSet, std::string_view pictureSet) {
  const size_t media = box.Begin("mdia");
  const size_t header = box.BeginFull("mdhd", 0, 0);
  box.Zero(8);
  box.U32(Mp4Writer::Timescale);
  box.U32(0);
  box.U16(0x55C4);  // no language
  box.U16(0);
  box.End(header);
  const size_t handler = box.BeginFull("hdlr", 0, 0);
  box.U32(0);
  box.Bytes("vide");
  box.Zero(12);
  box.Bytes("QUELT headset");
  box.U8(0);
  box.End(handler);
  const size_t about = box.Begin("minf");
  const size_t video = box.BeginFull("vmhd", 0, 1);
  box.Zero(8);
  box.End(video);
  const size_t sources = box.Begin("dinf"), list = box.BeginFull("dref", 0, 0);
  box.U32(1);
  box.End(box.BeginFull("url ", 0, 1));  // this file
  box.End(list);
  box.End(sources);
  SampleTable(box, width, height, sequenceSet, pictureSet);
  box.End(about);
  box.End(media);
}

void Movie(Mp4Writer::Box& box, int width, int height, std::string_view sequenceSet, std::string_view pictureSet) {
  const size_t movie = box.Begin("moov");
  const size_t header = box.BeginFull("mvhd", 0, 0);
  box.Zero(8);
  box.U32(Mp4Writer::Timescale);
  box.U32(0);
  box.U32(0x10000);
  box.U16(0x100);
  box.Zero(10);
  Matrix(box);
  box.Zero(24);
  // The next free track number. The one track is number 1, and tkhd, trex and tfhd have to agree
  // on that.
  box.U32(2);
  box.End(header);
  const size_t track = box.Begin("trak");
  const size_t about = box.BeginFull("tkhd", 0, 3);
  box.Zero(8);
  box.U32(1);
  box.Zero(4 + 4 + 8 + 2 + 2 + 2 + 2);
  Matrix(box);
  // Sizes are 16.16 fixed point: 1024 becomes 0x04000000. With at most 16384 a side the shift
  // stays within 32 bits.
  box.U32(static_cast<uint32_t>(width) << 16);
  box.U32(static_cast<uint32_t>(height) << 16);
  box.End(about);
  Media(box, width, height, sequenceSet, pictureSet);
  box.End(track);
  // Tells a player that fragments follow. Without it the empty tables would pass for the whole
  // film.
  const size_t extends = box.Begin("mvex"), defaults = box.BeginFull("trex", 0, 0);
  box.U32(1);
  box.U32(1);
  box.Zero(12);
  box.End(defaults);
  box.End(extends);
  box.End(movie);
}

}  // namespace

// Both checks come before the first byte goes out, so a refused film leaves the stream untouched.
// The stream is kept by reference and has to outlive the writer.
Mp4Writer::Mp4Writer(std::ostream& output, int width, int height, const std::string& sequenceSet,
                     const std::string& pictureSet)
    : output_(output) {
  if (sequenceSet.size() <= 3 || pictureSet.empty()) throw ArgumentError("SPS/PPS needed", "sps");
  if (width < 1 || height < 1 || width > LargestSide || height > LargestSide) {
    throw ArgumentError("A film has 1 to 16384 pixels a side", "width");
  }
  Box box;
  const size_t type = box.Begin("ftyp");
  box.Bytes("isom");
  box.U32(512);
  box.Bytes("isomiso6avc1mp41");
  box.End(type);
  Movie(box, width, height, sequenceSet, pictureSet);
  box.CopyTo(output_);
}

void Mp4Writer::WriteFrame(std::string_view accessUnit, int64_t time, bool keyFrame) {
  if (disposed_) throw std::logic_error("The film has ended: Mp4Writer");
  if (!begun_) {
    if (!keyFrame) return;
    firstTime_ = time;
    begun_ = true;
  }
  if (!pending_.empty()) {
    const int64_t duration = time - pendingTime_;
    // A step of zero, backwards, or of five seconds and more isn't believed; the last good
    // duration stands in, at first 33333. With pictures at 0, 40000 and 6040000 the first lasts
    // 40000 and so does the second, despite the gap of six seconds. The third still starts at the
    // right time, since tfdt carries it.
    if (duration > 0 && duration < 5 * Timescale) lastDuration_ = duration;
    WritePending(lastDuration_);
  }
  H264Nal::Split(accessUnit, units_);
  // A unit can grow by one byte, so one byte for each is enough room: two units of 10 and 20 bytes
  // take 36 with short start codes and 38 with lengths.
  pending_.resize(accessUnit.size() + units_.size());  // start codes of three bytes become lengths of four
  const int length = H264Nal::ToAvcc(accessUnit, units_, pending_);
  // Cuts the buffer to what was really written. A negative result leaves it empty, and then
  // WritePending skips this picture.
  pending_.resize(static_cast<size_t>(std::max(length, 0)));
  pendingTime_ = time;
  pendingIsKey_ = keyFrame;
}

void Mp4Writer::Dispose() {
  if (disposed_) return;
  // No later picture tells how long the last one is shown, so it gets the duration of the one
  // before. A second call returns early.
  WritePending(lastDuration_);
  disposed_ = true;
  output_.flush();
}

void Mp4Writer::WritePending(int64_t duration) {
  if (pending_.empty()) return;
  Box box;
  const size_t fragment = box.Begin("moof");
  const size_t header = box.BeginFull("mfhd", 0, 0);
  box.U32(++sequence_);
  box.End(header);
  const size_t track = box.Begin("traf");
  const size_t about = box.BeginFull("tfhd", 0, 0x020000);
  box.U32(1);
  box.End(about);
  // Version 1 has a time of 64 bits. In microseconds 32 bits would run over after about 71
  // minutes.
  const size_t begins = box.BeginFull("tfdt", 1, 0);
  box.U64(static_cast<uint64_t>(pendingTime_ - firstTime_));
  box.End(begins);
  // The flags promise a data offset and, for the single sample, its duration, size and flags, so
  // exactly these have to follow the count in this order.
  const size_t run = box.BeginFull("trun", 0, 0x701);
  box.U32(1);
  const size_t dataOffset = box.Length();
  box.U32(0);
  box.U32(static_cast<uint32_t>(duration));
  box.U32(static_cast<uint32_t>(pending_.size()));
  box.U32(pendingIsKey_ ? 0x02000000 : 0x01010000);
  box.End(run);
  box.End(track);
  box.End(fragment);
  // The offset counts from the start of the moof, as the flag in tfhd says, to the first byte
  // after the mdat's header of 8 bytes. The moof comes to 100 bytes, which makes it 108. It can be
  // filled in only now, when the moof is complete.
  box.PatchU32(dataOffset, static_cast<uint32_t>(box.Length() + 8));
  // The mdat's header is written by hand, so that the picture can go straight from pending_ to the
  // stream without a copy in the box.
  box.U32(static_cast<uint32_t>(pending_.size() + 8));
  box.Bytes("mdat");
  box.CopyTo(output_);
  output_.write(pending_.data(), static_cast<std::streamsize>(pending_.size()));
  pending_.clear();
  ++framesWritten_;
}

// ---- boxes

void Mp4Writer::Box::PatchU32(size_t at, uint32_t value) { bytes_.replace(at, 4, BigEndian::Write(value, 4)); }
// Leaves four bytes for the length and returns where they are, which End needs. The type has to
// have four characters.
size_t Mp4Writer::Box::Begin(std::string_view type) {
  const size_t start = Length();
  U32(0);
  Bytes(type);
  return start;
}
size_t Mp4Writer::Box::BeginFull(std::string_view type, int version, uint32_t flags) {
  const size_t start = Begin(type);
  U32(static_cast<uint32_t>(version) << 24 | flags);
  return start;
}
// The length counts the box's own header too: a box with 4 bytes of content says 12.
void Mp4Writer::Box::End(size_t start) { PatchU32(start, static_cast<uint32_t>(Length() - start)); }
void Mp4Writer::Box::CopyTo(std::ostream& output) const {
  output.write(bytes_.data(), static_cast<std::streamsize>(bytes_.size()));
}

}  // namespace Quelt::HeadsetHub
