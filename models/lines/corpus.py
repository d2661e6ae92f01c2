"""Gathers Vietnamese wording, one stretch a line.

    python3 -m lines.corpus OUTPUT [TEXT...]

It comes from the translations of installed programs (packages libreoffice-l10n-vi,
libreoffice-help-vi and any other with Vietnamese messages) and the text files given.
"""
import glob
import html
import re
import subprocess
import sys
import unicodedata

TONES = re.compile("[\u0300\u0301\u0303\u0309\u0323\u0306\u0302\u031b]|[đĐ]")


def messages():
    folders = "/usr/lib/libreoffice/program/resource/vi/LC_MESSAGES/*.mo", "/usr/share/locale/vi/LC_MESSAGES/*.mo"
    for name in sum(map(glob.glob, folders), []):
        text = subprocess.run(["msgunfmt", "--no-wrap", name], capture_output=True, text=True).stdout
        for line in re.findall(r'^msgstr(?:\[0\])? "(.*)"$', text, re.M):
            yield from line.replace('\\"', '"').split("\\n")


def manuals():
    for name in glob.glob("/usr/share/libreoffice/help/vi/text/**/*.html", recursive=True):
        text = open(name, encoding="utf-8", errors="ignore").read()
        text = re.sub(r"<(script|style).*?</\1>", "", text, flags=re.S)
        yield from html.unescape(
            re.sub(r"</?(?:p|h\d|div|li|td|br|title)\b[^>]*>", "\n", text).replace("&nbsp;", " ")
        ).split("\n")


def main():
    seen, out = set(), open(sys.argv[1], "w", encoding="utf-8")
    own = [line for name in sys.argv[2:] for line in open(name, encoding="utf-8")]
    for source in (messages(), manuals(), own):
        for line in source:
            line = " ".join(re.sub(r"<[^>]*>|[_~&$%]\w*|\{.*?\}|\\.", "", unicodedata.normalize("NFC", line)).split())
            marks = len(TONES.findall(unicodedata.normalize("NFD", line)))
            if line not in seen and len(line) > 3 and marks * 9 > len(line):
                seen.add(line)
                out.write(line + "\n")
    print(len(seen), "stretches")


if __name__ == "__main__":
    main()
