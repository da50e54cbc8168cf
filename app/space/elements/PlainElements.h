#pragma once

// Words, lamps and cameras: their records say all that is shown.
void ShowPlainElements();
