#pragma once
#include "app/making/documents/PhpConverters.h"

namespace Quelt::Creator {

// What can be said in a recorded voice, by language: lines, replies, phrases, questions. The recorder fills it in, and
// whoever speaks plays it. Records inherit it:
//
//   struct PhraseVariant : IVoiced {
//     LocText text;
//     FIELDS(text, Inherited<IVoiced>(this))
//   };
struct IVoiced {
  ByName<std::string> sound;    // links of the recordings
  ByName<int> soundIds;         // their files in the library
  ByName<float> seconds;        // how long they are
  ByName<std::string> lipsync;  // how the mouth moves
  FIELDS(Via<PhpMapConverter<std::string>>(sound), Via<PhpMapConverter<int>>(soundIds),
         Via<PhpMapConverter<float>>(seconds), Via<PhpMapConverter<std::string>>(lipsync))
  bool operator==(const IVoiced&) const = default;
};

}  // namespace Quelt::Creator
