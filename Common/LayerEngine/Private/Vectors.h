// For loops over pixels that the compiler turns into vector code.
#pragma once

#define ORV_INLINE [[gnu::always_inline]] inline

namespace orv {

template<auto Function, typename... Arguments>
[[gnu::target("avx2")]] void RunWithAvx2(const Arguments&... arguments)
{
    Function(arguments...);
}

// An ORV_INLINE function is compiled for old and for new processors; the results are the same.
template<auto Function, typename... Arguments>
void RunWide(const Arguments&... arguments)
{
    __builtin_cpu_supports("avx2") ? RunWithAvx2<Function>(arguments...) : Function(arguments...);
}

} // namespace orv
