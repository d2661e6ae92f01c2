#include "render/pdf_worker_pool.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>
#include <sstream>
#include <thread>

#include "render/test_pdf.h"

namespace lumora {
namespace {

using namespace std::chrono_literals;
namespace fs = std::filesystem;

constexpr const char* worker_ended = "Bộ giải mã PDF vượt thời gian hoặc dừng đột ngột";

// As much as there is: the process may end meanwhile.
std::string content_of(const fs::path& path) {
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
}

bool is_worker(const fs::path& process) {
    return content_of(process / "cmdline").find("--orvi-pdf-worker-daemon") != std::string::npos;
}

// The PDF workers that `parent` has started.
std::vector<pid_t> workers_of(pid_t parent) {
    std::vector<pid_t> workers;
    const std::string child = fmt::format("PPid:\t{}\n", parent);
    for (const fs::path& process : fs::directory_iterator("/proc"))
        if (is_worker(process) && content_of(process / "status").find(child) != std::string::npos)
            workers.push_back(std::stoi(process.filename()));
    return workers;
}

template <typename Condition>
bool soon(Condition holds) {
    for (const auto end = std::chrono::steady_clock::now() + 2s; std::chrono::steady_clock::now() < end;) {
        if (holds()) return true;
        std::this_thread::sleep_for(5ms);
    }
    return holds();
}

// A page whose tiling pattern has more tiles than anybody will ever draw.
std::string endless_pdf() {
    return assemble_test_pdf(
        {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
         "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R "
         "/Resources << /Pattern << /P 5 0 R >> >> >>",
         test_pdf_stream("/Pattern cs /P scn 0 0 595 842 re f"),
         test_pdf_stream("0 0 1 1 re f",
                         "/Type /Pattern /PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 1 1] "
                         "/XStep 0.001 /YStep 0.001 /Resources << >>")});
}

// Long enough for a new worker to start and answer on a machine that is busy.
constexpr auto answer_time = 5s;

TEST(PdfWorkerPool, BrokenAndHostileFilesFailAndTheNextFileOpens) {
    const std::string good = make_test_pdf({{test_pdf_text("abc", 100, 100)}});
    const std::size_t table = good.find("xref\n0");
    const std::string boxed = "<< /Type /Page /Parent 2 0 R /Contents 4 0 R /MediaBox ";
    const auto one_page = [&](const std::string& pages, const std::string& box,
                              const std::string& trailer = "") {
        return assemble_test_pdf(
            {"<< /Type /Catalog /Pages 2 0 R >>", pages, boxed + box + " >>", test_pdf_stream("")}, trailer);
    };
    const std::string pages = "<< /Type /Pages /Count 1 /Kids [3 0 R] >>";
    const std::string key(64, '1');
    const struct {
        const char* name;
        std::string file;
        std::string message;  // part of it; empty: the page is drawn
    } cases[] = {
        {"empty", "", "tệp không phải PDF hoặc đã hỏng"},
        {"cut off", good.substr(0, 40), "tệp không phải PDF hoặc đã hỏng"},
        {"without its table of objects", good.substr(0, table) + good.substr(good.find("trailer")), ""},
        {"password",
         one_page(
             pages, "[0 0 9 9]",
             fmt::format("/ID [<00><00>] /Encrypt << /Filter /Standard /V 1 /R 2 /P -4 /O <{0}> /U <{0}> >>",
                         key)),
         "tệp được bảo vệ bằng mật khẩu"},
        {"page tree in a circle", one_page("<< /Type /Pages /Count 2 /Kids [2 0 R 2 0 R] >>", "[0 0 9 9]"),
         "Lỗi lấy trang 0"},
        {"page as large as a country", one_page(pages, "[0 0 1e9 1e9]"), ""},
        {"page without extent", one_page(pages, "[5 5 5 5]"), ""},
        {"endless drawing", endless_pdf(), worker_ended},
    };
    PdfWorkerPool pool(answer_time);
    const TestPdfFile next(good);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const TestPdfFile file(c.file);
        const auto page = pool.render_pdf_page(file.path, 0, 100);
        const std::string message = page ? "" : page.error().message;
        EXPECT_EQ(page.has_value(), c.message.empty()) << message;
        EXPECT_NE(message.find(c.message), std::string::npos) << message;
        EXPECT_EQ(pool.count_pdf_pages(next.path), 1u);
    }
}

TEST(PdfWorkerPool, ASlowPageHoldsUpNobodyElse) {
    PdfWorkerPool pool(answer_time);
    const TestPdfFile slow(endless_pdf()), quick(make_test_pdf({{""}}));
    std::thread busy([&] { EXPECT_FALSE(pool.render_pdf_page(slow.path, 0, 100)); });
    const auto begin = std::chrono::steady_clock::now();
    std::this_thread::sleep_for(50ms);
    EXPECT_TRUE(pool.render_pdf_page(quick.path, 0, 100));
    EXPECT_LT(std::chrono::steady_clock::now() - begin, answer_time - 1s);
    busy.join();
}

TEST(PdfWorkerPool, ReplacesKilledWorkers) {
    PdfWorkerPool pool;
    const TestPdfFile file(make_test_pdf({{""}, {""}}));
    const std::vector<pid_t> others = workers_of(getpid());
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(pool.count_pdf_pages(file.path), 2u);
        for (const pid_t worker : workers_of(getpid())) {
            if (std::ranges::find(others, worker) != others.end()) continue;
            EXPECT_EQ(getsid(worker), worker);  // without the terminal of this one
            const std::string text = content_of(fmt::format("/proc/{}/limits", worker));
#if !defined(__SANITIZE_ADDRESS__)
            EXPECT_NE(text.find("Max data size             1610612736"), std::string::npos) << text;
#endif
            kill(worker, SIGKILL);
            siginfo_t ended;
            waitid(P_PID, static_cast<id_t>(worker), &ended, WEXITED | WNOWAIT);
        }
    }
}

TEST(PdfWorkerPool, NoWorkerOutlivesTheProgram) {
    const TestPdfFile slow(endless_pdf());
    const pid_t program = fork();
    if (program == 0) {
        PdfWorkerPool pool;
        (void)pool.render_pdf_page(slow.path, 0, 100);
        _exit(0);
    }
    std::vector<pid_t> workers;
    ASSERT_TRUE(soon([&] { return !(workers = workers_of(program)).empty(); }));
    std::this_thread::sleep_for(100ms);  // well into the page
    kill(program, SIGKILL);
    waitpid(program, nullptr, 0);
    EXPECT_TRUE(soon([&] { return !is_worker(fmt::format("/proc/{}", workers.front())); }));
}

}  // namespace
}  // namespace lumora
