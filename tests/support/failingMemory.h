#pragma once

// After so many more allocations by this thread, one fails. Below 0 none does; so it is again after the
// failure. A program that uses this has its own operator new, from failingMemory.cpp.
extern thread_local long allocationsUntilFailure;
