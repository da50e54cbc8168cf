#pragma once

// Which test runs, counted by this program. What lasts longer than a test, such as a service that all of them share,
// begins anew with each: a test finds nothing that another has left behind.
inline int testNumber = 0;
