#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <string_view>

// What the C library's files can't do. Failures are told by errno.

// Opens a file to read it, or also to write, and tells its size. Who writes finds what was there,
// or a new file. Refuses what is no file, or larger than `mostInPlace`.
std::FILE* OpenInPlace(std::string_view name, bool toWrite, std::uint64_t& size);

// Makes a file at least this long, its space set aside: a full disk shows now, not while writing.
bool GrowFile(std::FILE* file, std::uint64_t size);

std::byte* MapFile(std::FILE* file, std::size_t size);
void UnmapFile(std::byte* data, std::size_t size);
