// Draws every page of the given PDFs at 300 dpi and prints milliseconds a page: through one
// caller, through two at once, and by pdftoppm. Each figure is the best of three runs.
//   cmake --build --preset dev --target pdf_rendering_benchmark
//   build/dev/pdf_rendering_benchmark FILE.pdf…

#include <fmt/format.h>
#include <sys/wait.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <thread>
#include <vector>

#include "render/pdf_reader.h"
#include "render/pdf_worker.h"

using namespace lumora;

namespace {

template <typename Work>
double best_milliseconds(Work work) {
    double best = 1e9;
    for (int run = 0; run < 3; ++run) {
        const auto begin = std::chrono::steady_clock::now();
        work();
        best = std::min(
            best,
            std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begin).count());
    }
    return best;
}

void draw_pages(const char* file, std::uint32_t count, int callers) {
    std::atomic<std::uint32_t> next = 0;
    std::vector<std::jthread> threads;
    for (int i = 0; i < callers; ++i)
        threads.emplace_back([&] {
            for (std::uint32_t page; (page = next++) < count;)
                if (!isolated_pdf_reader().render_pdf_page(file, page, 300))
                    fmt::print("page {} failed\n", page);
        });
}

void draw_by_pdftoppm(const char* file) {
    const std::string quoted = std::string("'") + file + "'";
    if (std::system(("pdftoppm -r 300 " + quoted + " >/dev/null").c_str()) != 0)
        fmt::print("pdftoppm failed\n");
}

}  // namespace

int main(int argc, char** argv) {
    serve_as_pdf_worker(argc, argv);
    fmt::print("{:>8} {:>8} {:>8}  ms a page\n", "one", "two", "pdftoppm");
    for (int i = 1; i < argc; ++i) {
        const char* file = argv[i];
        const auto count = isolated_pdf_reader().count_pdf_pages(file);
        if (!count) {
            fmt::print("{}\n", count.error().message);
            continue;
        }
        fmt::print("{:8.1f} {:8.1f} {:8.1f}  {}\n",
                   best_milliseconds([&] { draw_pages(file, *count, 1); }) / *count,
                   best_milliseconds([&] { draw_pages(file, *count, 2); }) / *count,
                   best_milliseconds([&] { draw_by_pdftoppm(file); }) / *count, file);
        std::fflush(stdout);
    }
}
