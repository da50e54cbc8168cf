#pragma once

namespace Quelt::Creator {
void RegisterInfoBlocks();  // that open a card, and hear that one was opened
}
