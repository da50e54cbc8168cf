#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

// A sound or film file and its decoders, read packet by packet on one thread at a time.
class MediaFile {
 public:
  MediaFile();
  ~MediaFile();
  MediaFile(const MediaFile&) = delete;

  // Answers what is wrong, or nothing. The bytes must stay as long as this does.
  std::string OpenBytes(std::span<const uint8_t> bytes);
  // A path, or an http address, which is read piece by piece. Whoever answers there must show a certificate that the
  // system trusts, or the one in this file.
  std::string Open(const std::string& address, const std::string& certificate = {});
  // Lets a call that waits for the network return; from any thread.
  void Abort();

  bool HasSound() const;
  int SoundChannels() const;
  int SoundRate() const;
  bool HasPictures() const;
  int Width() const;
  int Height() const;
  double Seconds() const;       // 0 when unknown
  double FrameSeconds() const;  // length of one picture

  void WantSound(int rate, int channels);
  // Reads on; false at the end, after what the decoders still held was asked for.
  bool ReadPacket();
  bool NextSound();  // decoded since the last packet
  std::span<const float> SoundSamples() const;
  double SoundTime() const;
  bool NextPicture();
  double PictureTime() const;
  // As 8-bit RGBA, the lowest row first; stretched to this size.
  void CopyPicture(int width, int height, std::vector<uint8_t>& rgba) const;
  bool Seek(double seconds);  // to the last picture that stands alone before it

 private:
  struct State;
  std::unique_ptr<State> state_;
};
