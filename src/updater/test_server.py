"""Serves a folder over HTTPS: test_server.py FOLDER. Makes its own certificate, FOLDER/certificate.pem, and
prints the port. The first part of a path can ask for a fault:
/whole/x: no parts   /short/x: hangs up half-way   /long/x: too many bytes   /http/x: redirects away from HTTPS"""
import http.server
import os
import re
import ssl
import subprocess
import sys

folder = sys.argv[1]
certificate = f"{folder}/certificate.pem"
subprocess.run(["openssl", "req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:P-256", "-nodes",
                "-subj", "/CN=test", "-addext", "subjectAltName=IP:127.0.0.1", "-keyout", f"{folder}/secret.pem",
                "-out", certificate], check=True, stderr=subprocess.DEVNULL)


class Handler(http.server.BaseHTTPRequestHandler):
    def do_GET(self):
        fault, name = re.fullmatch(r"/(?:(whole|short|long|http)/)?([^?]*).*", self.path).groups()
        if fault == "http":
            self.send_response(302)
            self.send_header("Location", f"http://127.0.0.1:{port}/{name}")
            self.end_headers()
            return
        path = os.path.join(folder, name)
        if not os.path.isfile(path):
            self.send_error(404)
            return
        with open(path, "rb") as file:
            content = file.read()
        part = re.fullmatch(r"bytes=(\d+)-(\d+)", self.headers.get("Range", ""))
        if part and not fault:
            content = content[int(part[1]):int(part[2]) + 1]
        self.send_response(206 if part and not fault else 200)
        if not fault:
            self.send_header("Content-Length", str(len(content)))
        self.end_headers()
        self.wfile.write(content[:len(content) // 2] if fault == "short" else content)
        if fault == "long":
            self.wfile.write(b"more")

    def log_message(self, *_):
        pass


class Server(http.server.ThreadingHTTPServer):
    def handle_error(self, *_):  # clients that hang up
        pass


server = Server(("127.0.0.1", 0), Handler)
port = server.server_address[1]
context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
context.load_cert_chain(certificate, f"{folder}/secret.pem")
server.socket = context.wrap_socket(server.socket, server_side=True)
print(port, flush=True)
server.serve_forever()
