// What a deployment tells the page, as in `MARWEN_CONFIG = { authBaseUrl: 'https://…' }`. Marwen's own web server answers
// in this file's place with what its configuration says.
