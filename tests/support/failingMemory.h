#pragma once

// How many allocations of this thread succeed before one fails. Below 0 none fails; after a failure it is -1.
// A program that uses this has its own operator new, from failingMemory.cpp.
extern thread_local long allocationsUntilFailure;
